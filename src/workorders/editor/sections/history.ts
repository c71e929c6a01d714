import { html, nothing } from 'lit-html';
import { formatDt } from '../../../core/dates.ts';
import { waiting } from '../../../kit/views/rows.ts';
import type { HistoryEntry } from '../../../records/history.ts';
import type { Scene } from '../section.ts';

export function history({ order, isUnsent }: Scene) {
  return html`<details id="liHistory" open>
    <summary><h3>History</h3></summary>
    <ul id="historyList">
      ${order.history.map((entry) => line(entry, isUnsent))}
    </ul>
  </details>`;
}

function line(
  { details, notifications, dateCreated, createdBy, isPending }: HistoryEntry,
  isUnsent: boolean,
) {
  return html`<li>
    <strong>${details}</strong>
    ${notifications ? html`<span>${notifications}</span>` : nothing}
    <span>${formatDt(dateCreated)} by ${createdBy}</span>
    ${isPending && isUnsent ? waiting() : nothing}
  </li>`;
}
