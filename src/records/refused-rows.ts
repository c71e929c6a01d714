/** Shows refused changes where they were entered. A tap opens the reason and what can be done about it. */
import { html, nothing } from 'lit-html';
import type { QueueCallInfo, RefusedCallInfo, RefusedChange } from '../core/queue/queue.ts';
import { timeOf } from '../core/queue/write.ts';
import { dateToQor } from '../core/text/dates.ts';
import { transition } from '../kit/pages.ts';
import { sayChange, sayReason, sayWhat } from '../kit/say-change.ts';
import { row, type Row } from '../kit/views/rows.ts';
import { refusalBadge } from './unsent.ts';

export const showChange = (call: QueueCallInfo) => transition('pageTransactionDetails', { call });

/** Each row says what was done and why it was refused; `more` adds to that or replaces it. */
export function refusedRows<Change extends RefusedCallInfo>(
  changes: readonly Change[],
  more: (change: Change) => Partial<Row> = () => ({}),
) {
  if (changes.length === 0) return nothing;
  return html`<ul class="rows">
    ${changes.map((change) =>
      row({
        title: sayWhat(change),
        lines: [sayReason(change)],
        badges: [refusalBadge([change])],
        open: () => showChange(change),
        ...more(change),
      }),
    )}
  </ul>`;
}

/**
 * A record's links, with links to new records that the server has refused to create. These are still on the
 * device, but the server's copy of the linking record doesn't have them.
 */
export function withRefusedLinks<Link extends { readonly serviceRequestId: string }>(
  links: readonly Link[],
  refused: readonly RefusedChange[],
  decode: (link: unknown) => Link,
): Link[] {
  const missing = refused.filter(
    ({ write }) => !links.some(({ serviceRequestId: id }) => id === write.creates),
  );
  const toLink = (change: RefusedChange) =>
    decode({
      serviceRequestId: change.write.creates,
      categoryIssue: sayChange(change),
      dateCreated: dateToQor(new Date(timeOf(change.write))),
    });
  return [...missing.map(toLink), ...links];
}
