/** What happened to a record, as every record's screen shows it; what the server doesn't have is marked. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { timeOf } from '../../core/queue/write.ts';
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { icon } from '../../kit/views/icons.ts';
import type { HistoryEntry } from '../history.ts';
import type { Scene } from './section.ts';
import './history-section.css';

interface Ids {
  readonly section: string;
  readonly list: string;
}

type Shown = Pick<
  Scene<{ readonly history: readonly HistoryEntry[] }, unknown>,
  'record' | 'isUnsent' | 'refused'
>;

export function historySection(ids: Ids, { record, isUnsent, refused }: Shown): TemplateResult {
  const noes = new Set(refused.map(timeOf));
  return html`<details id=${ids.section} open>
    <summary><h3>History</h3></summary>
    <ul class="rows history" id=${ids.list}>
      ${record.history.map((entry) => {
        if (!entry.isPending) return line(entry);
        if (noes.has(entry.tz)) return line(asRefused(entry), icon('warning'));
        return line(entry, isUnsent ? icon('wait') : nothing);
      })}
    </ul>
  </details>`;
}

/** People may have written the word, too; ours comes last. */
function asRefused(entry: HistoryEntry): HistoryEntry {
  return { ...entry, details: entry.details.replace(/pending(?!.*pending)/is, 'refused') };
}

function line(entry: HistoryEntry, sign: unknown = nothing) {
  const date = parseQorDate(entry.dateCreated);
  return html`<li class="row">
    <span class="row-what">
      <strong class="row-title">${sign} ${entry.details}</strong>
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
