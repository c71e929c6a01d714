import { html, nothing } from 'lit-html';
import { formatDate, formatTime, parseQorDate } from '../../../core/text/dates.ts';
import { icon } from '../../../kit/views/icons.ts';
import type { HistoryEntry } from '../../../records/history.ts';
import type { Scene } from '../section.ts';

export function history({ order, isUnsent }: Scene) {
  return html`<details id="liHistory" open>
    <summary><h3>History</h3></summary>
    <ul class="rows" id="historyList">
      ${order.history.map((entry) => line(entry, isUnsent))}
    </ul>
  </details>`;
}

function line(entry: HistoryEntry, isUnsent: boolean) {
  const date = parseQorDate(entry.dateCreated);
  return html`<li class="row">
    <span class="row-what">
      <strong class="row-title">
        ${entry.isPending && isUnsent ? icon('wait') : nothing} ${entry.details}
      </strong>
      ${entry.notifications ? html`<span>${entry.notifications}</span>` : nothing}
      <span>by ${entry.createdBy}</span>
    </span>
    ${
      date
        ? html`<span class="row-when">
            <span>${formatDate(date)}</span>
            <span>${formatTime(date)}</span>
          </span>`
        : nothing
    }
  </li>`;
}
