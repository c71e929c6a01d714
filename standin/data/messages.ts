/** Makes what tenants write to those who work for them. */
import type { Message, User, WorkOrder } from './records.ts';

const SUBJECTS = [
  'Please call me before you come up.',
  'Any news? Our neighbors have noticed it, too.',
  'The key is at the front desk.',
  'It has become worse since this morning.',
  'We have guests until noon, please come after that.',
  'Thank you for the quick help yesterday!',
];

/** Every third of the user's work orders has one, written half way between the request and now. */
export function writeMessages(to: User, orders: readonly WorkOrder[], now: number): Message[] {
  return orders
    .filter(({ assignee }) => assignee === to.party)
    .filter((_, place) => place % 3 === 0)
    .map((order, place) => ({
      id: to.id * 1000 + place,
      to,
      matter: order,
      subject: SUBJECTS[place % SUBJECTS.length]!,
      from: order.contact.name,
      at: Math.round((order.createdAt + now) / 2),
      isSeen: place % 4 === 3,
    }));
}
