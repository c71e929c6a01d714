/** Who has to be told before an impairment begins, ends or goes on: each is called and marked as notified. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../core/strings/strings.ts';
import { dialled } from '../core/text/phone.ts';
import type { Fault } from '../kit/controls/fault.ts';
import { tick } from '../kit/controls/fields.ts';
import { icon } from '../kit/views/icons.ts';
import './key-contacts.css';
import type { KeyContact } from './types.ts';

interface Telling {
  /** Undefined while the device doesn't know them. */
  readonly contacts: readonly KeyContact[] | undefined;
  /** Ends the ids of the switches. */
  readonly event: 'create' | 'restore' | 'extend';
  /** The ids of those who have been told. */
  readonly notified: readonly string[];
  readonly change: (notified: readonly string[]) => void;
}

/** Nobody has been told yet. */
export const NOBODY = { notified: [] as readonly string[] };

/** Leads to the first who has not been told; undefined once everybody has. */
export function faultInNotified({
  contacts = [],
  event,
  notified,
}: Omit<Telling, 'change'>): Fault | undefined {
  const next = contacts.find(({ id }) => !notified.includes(id));
  return next && { text: STRINGS.NOTIFY_KEY_CONTACTS, field: switchOf(next, event) };
}

const switchOf = ({ id }: KeyContact, event: Telling['event']) => `chk_${id}_${event}`;

export function keyContacts({ contacts, event, notified, change }: Telling) {
  if (!contacts) {
    return html`<p class="hint">
      Who has to be notified isn’t known on this device yet. It comes with the next refresh that
      reaches the server.
    </p>`;
  }
  if (contacts.length === 0) return nothing;
  const toggle = (id: string) =>
    change(notified.includes(id) ? notified.filter((one) => one !== id) : [...notified, id]);
  return html`<ul class="key-contacts">
    ${contacts.map((contact) => {
      const { id, name, phone } = contact;
      return html`<li>
        <strong>${name}</strong>
        ${phone ? html`<a href="tel:${dialled(phone)}">${icon('phone')}${phone}</a>` : nothing}
        ${tick({
          id: switchOf(contact, event),
          label: html`Notified<span class="unseen">: ${name}</span>`,
          isTicked: notified.includes(id),
          change: () => toggle(id),
        })}
      </li>`;
    })}
  </ul>`;
}
