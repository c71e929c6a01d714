/**
 * The key contacts of an impairment. Before it is created, extended or restored, the user calls each of them,
 * and marks them as notified.
 */
import { html, nothing } from 'lit-html';
import { CONST } from '../core/constants.ts';
import { isRecent } from '../core/recent.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { dialled } from '../core/text/phone.ts';
import type { Fault } from '../kit/controls/fault.ts';
import { tick } from '../kit/controls/fields.ts';
import { awaited } from '../kit/views/missing-data.ts';
import { icon } from '../kit/views/icons.ts';
import './key-contacts.css';
import type { KeyContact } from './types.ts';

/** A contact who was notified. This counts for half a day, and only while there is nothing else to tell them. */
interface Notice {
  readonly id: string;
  readonly told: string;
  /** In milliseconds since 1970. */
  readonly at: number;
}

const HALF_A_DAY = CONST.ONE_DAY / 2;

interface ContactsProps {
  /** Undefined if they are not on the device. */
  readonly contacts: readonly KeyContact[] | undefined;
  /** The last part of the ids of the boxes. */
  readonly event: 'create' | 'restore' | 'extend';
  /** What the contacts are told, such as the duration. */
  readonly told: string;
  readonly notified: readonly Notice[];
  readonly change: (notified: readonly Notice[]) => void;
}

/** Nobody was notified yet. */
export const NOBODY = { notified: [] as readonly Notice[] };

const isNotified = (
  contact: KeyContact,
  { notified, told }: Pick<ContactsProps, 'notified' | 'told'>,
) =>
  notified.some(
    (one) => one.id === contact.id && one.told === told && isRecent(one.at, HALF_A_DAY),
  );

/** The fault for the first contact who wasn't notified; undefined if all were. */
export function faultInNotified({
  contacts = [],
  event,
  ...notification
}: Omit<ContactsProps, 'change'>): Fault | undefined {
  const next = contacts.find((contact) => !isNotified(contact, notification));
  return next && { text: STRINGS.NOTIFY_KEY_CONTACTS, field: boxOf(next, event) };
}

const boxOf = ({ id }: KeyContact, event: ContactsProps['event']) => `chk_${id}_${event}`;

export function keyContacts({ contacts, event, told, notified, change }: ContactsProps) {
  if (!contacts) {
    return awaited(
      'Who has to be notified isn’t known on this device yet. It comes with the next refresh that reaches the server.',
    );
  }
  if (contacts.length === 0) return nothing;
  function mark(id: string, isNow: boolean): void {
    const others = notified.filter((notice) => notice.id !== id);
    change(isNow ? [...others, { id, told, at: Date.now() }] : others);
  }
  return html`<ul class="key-contacts">
    ${contacts.map((contact) => {
      const { id, name, phone } = contact;
      return html`<li>
        <strong>${name}</strong>
        ${phone ? html`<a href="tel:${dialled(phone)}">${icon('phone')}${phone}</a>` : nothing}
        ${tick({
          id: boxOf(contact, event),
          label: html`Notified<span class="unseen">: ${name}</span>`,
          isTicked: isNotified(contact, { notified, told }),
          change: (isNow) => mark(id, isNow),
        })}
      </li>`;
    })}
  </ul>`;
}
