/** Who has to be told before an impairment begins, ends or goes on: each is called and marked as notified. */
import { html, nothing } from 'lit-html';
import { isRecent } from '../core/recent.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { dialled } from '../core/text/phone.ts';
import type { Fault } from '../kit/controls/fault.ts';
import { tick } from '../kit/controls/fields.ts';
import { awaited } from '../kit/views/blocker.ts';
import { icon } from '../kit/views/icons.ts';
import './key-contacts.css';
import type { KeyContact } from './types.ts';

/** Somebody was told. It holds for half a day, and only while what they were told of stands. */
interface Notice {
  readonly id: string;
  readonly of: string;
  /** In milliseconds since 1970. */
  readonly at: number;
}

const HALF_A_DAY = 12 * 60 * 60 * 1000;

interface Telling {
  /** Undefined while the device doesn't know them. */
  readonly contacts: readonly KeyContact[] | undefined;
  /** Ends the ids of the switches. */
  readonly event: 'create' | 'restore' | 'extend';
  /** How things stand, for whoever is told of that. */
  readonly of: string;
  readonly notified: readonly Notice[];
  readonly change: (notified: readonly Notice[]) => void;
}

/** Nobody has been told yet. */
export const NOBODY = { notified: [] as readonly Notice[] };

const isTold = (contact: KeyContact, { notified, of }: Pick<Telling, 'notified' | 'of'>) =>
  notified.some(
    ({ id, of: then, at }) => id === contact.id && then === of && isRecent(at, HALF_A_DAY),
  );

/** Leads to the first who has not been told; undefined once everybody has. */
export function faultInNotified({
  contacts = [],
  event,
  ...told
}: Omit<Telling, 'change'>): Fault | undefined {
  const next = contacts.find((contact) => !isTold(contact, told));
  return next && { text: STRINGS.NOTIFY_KEY_CONTACTS, field: switchOf(next, event) };
}

const switchOf = ({ id }: KeyContact, event: Telling['event']) => `chk_${id}_${event}`;

export function keyContacts({ contacts, event, of, notified, change }: Telling) {
  if (!contacts) {
    return awaited(
      'Who has to be notified isn’t known on this device yet. It comes with the next refresh that reaches the server.',
    );
  }
  if (contacts.length === 0) return nothing;
  function tell(id: string, isNow: boolean): void {
    const others = notified.filter((notice) => notice.id !== id);
    change(isNow ? [...others, { id, of, at: Date.now() }] : others);
  }
  return html`<ul class="key-contacts">
    ${contacts.map((contact) => {
      const { id, name, phone } = contact;
      return html`<li>
        <strong>${name}</strong>
        ${phone ? html`<a href="tel:${dialled(phone)}">${icon('phone')}${phone}</a>` : nothing}
        ${tick({
          id: switchOf(contact, event),
          label: html`Notified<span class="unseen">: ${name}</span>`,
          isTicked: isTold(contact, { notified, of }),
          change: (isNow) => tell(id, isNow),
        })}
      </li>`;
    })}
  </ul>`;
}
