/** What happened to a record, as every record's screen shows it; what waits to be sent is marked. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { icon } from '../../kit/views/icons.ts';
import type { HistoryEntry } from '../history.ts';
import './history-section.css';

interface Ids {
  readonly section: string;
  readonly list: string;
}

export function historySection(
  ids: Ids,
  history: readonly HistoryEntry[],
  isUnsent: boolean,
): TemplateResult {
  return html`<details id=${ids.section} open>
    <summary><h3>History</h3></summary>
    <ul class="rows history" id=${ids.list}>
      ${history.map((entry) => line(entry, isUnsent))}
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
