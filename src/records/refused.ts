/** What the server has refused, where it was entered: a tap leads to what its author can read and do about it. */
import { html, nothing } from 'lit-html';
import type { QueueCallInfo, RefusedCallInfo } from '../core/queue/queue.ts';
import { transition } from '../kit/pages.ts';
import { sayReason, sayWhat } from '../kit/say-change.ts';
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
