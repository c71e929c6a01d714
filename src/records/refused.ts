/** What the server has refused, where it was entered: a tap leads to what its author can read and do about it. */
import { html, nothing } from 'lit-html';
import type { QueueCallInfo, RefusedCallInfo, RefusedChange } from '../core/queue/queue.ts';
import { timeOf } from '../core/queue/write.ts';
import { dateToQor } from '../core/text/dates.ts';
import { transition } from '../kit/pages.ts';
import { sayChange, sayReason, sayWhat } from '../kit/say-change.ts';
import { REFUSED, row, type Row } from '../kit/views/rows.ts';

export const showChange = (call: QueueCallInfo) => transition('pageTransactionDetails', { call });

/** `more` says more, or something else, than what was done and why it was refused. */
export function refusedRows<Change extends RefusedCallInfo>(
  changes: readonly Change[],
  more: (change: Change) => Partial<Row> = () => ({}),
) {
  if (changes.length === 0) return nothing;
  return html`<ul class="rows refused">
    ${changes.map((change) =>
      row({
        title: sayWhat(change),
        lines: [sayReason(change)],
        badges: [REFUSED],
        open: () => showChange(change),
        ...more(change),
      }),
    )}
  </ul>`;
}

/**
 * The links that a record has to others, with those to new ones that the server has refused: they stay on the
 * device, but what it says of the record that they came of lacks them.
 */
export function withRefusedLinks<Link extends { readonly serviceRequestId: string }>(
  links: readonly Link[],
  refused: readonly RefusedChange[],
  decode: (link: unknown) => Link,
): Link[] {
  const missing = refused.filter(
    ({ call }) => !links.some(({ serviceRequestId: id }) => id === call.creates),
  );
  const toLink = (change: RefusedChange) =>
    decode({
      serviceRequestId: change.call.creates,
      categoryIssue: sayChange(change),
      dateCreated: dateToQor(new Date(timeOf(change.call))),
    });
  return [...missing.map(toLink), ...links];
}
