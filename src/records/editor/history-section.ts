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

interface Line extends HistoryEntry {
  /** What follows on lines of its own. */
  readonly more?: readonly string[];
}

type Shown = Pick<
  Scene<{ readonly history: readonly Line[] }, unknown>,
  'record' | 'isUnsent' | 'refused'
>;

export function historySection(ids: Ids, scene: Shown): TemplateResult {
  return html`<details id=${ids.section} open>
    <summary><h2>History</h2></summary>
    ${historyLines(ids.list, scene.record.history, scene)}
  </details>`;
}

/** Lines as a history has them, such as comments, in a list with this id. */
export function historyLines(
  id: string,
  entries: readonly Line[],
  { isUnsent, refused }: Pick<Shown, 'isUnsent' | 'refused'>,
): TemplateResult {
  const noes = new Set(refused.map(({ call }) => timeOf(call)));
  return html`<ul class="rows history" id=${id}>
    ${entries.map((entry) => {
      if (!entry.isPending) return line(entry);
      if (noes.has(entry.tz)) return line(asRefused(entry), icon('warning'));
      return line(entry, isUnsent ? icon('wait') : nothing);
    })}
  </ul>`;
}

/** People may have written the word, too; ours comes last. Some lines have none. */
function asRefused(entry: Line): Line {
  const marked = entry.details.replace(/pending(?!.*pending)/is, 'refused');
  return { ...entry, details: marked === entry.details ? `${marked} (refused)` : marked };
}

function line(entry: Line, sign: unknown = nothing) {
  const date = parseQorDate(entry.dateCreated);
  return html`<li class="row">
    <span class="row-what">
      <strong class="row-title">${sign} ${entry.details}</strong>
      ${entry.more?.map((text) => html`<strong class="row-title">${text}</strong>`)}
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
