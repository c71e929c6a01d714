/** What happened to a record, as every record's screen shows it; what the server doesn't have is marked. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { RefusedChange } from '../../core/queue/queue.ts';
import { timeOf } from '../../core/queue/write.ts';
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { tap } from '../../kit/controls/binding.ts';
import { sayWhat } from '../../kit/say-change.ts';
import { icon } from '../../kit/views/icons.ts';
import { pendingEntry, type HistoryEntry } from '../history.ts';
import { showChange } from '../refused.ts';
import type { SectionProps } from './section.ts';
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
  SectionProps<{ readonly history: readonly Line[] }, unknown>,
  'record' | 'isUnsent' | 'refused'
>;

export function historySection(ids: Ids, props: Shown): TemplateResult {
  return html`<details id=${ids.section} open>
    <summary><h2>History</h2></summary>
    ${historyLines(ids.list, props.record.history, props)}
  </details>`;
}

/**
 * Lines as a history has them, such as comments, in a list with this id. What the server has refused keeps
 * its line, also once the record was read anew, and leads to what can be done about it.
 */
export function historyLines(
  id: string,
  entries: readonly Line[],
  { isUnsent, refused }: Pick<Shown, 'isUnsent' | 'refused'>,
): TemplateResult {
  const noes = new Map(refused.map((change) => [timeOf(change.call), change]));
  const waiting = new Set(entries.flatMap(({ isPending, tz }) => (isPending ? tz : [])));
  const left = refused.filter(({ call }) => !waiting.has(timeOf(call))).toReversed();
  return html`<ul class="rows history" id=${id}>
    ${left.map((change) => {
      const at = new Date(timeOf(change.call));
      return refusedLine(pendingEntry(`${sayWhat(change)} refused`, at), change);
    })}
    ${entries.map((entry) => {
      const no = entry.isPending && noes.get(entry.tz);
      if (no) return refusedLine(asRefused(entry), no);
      const sign = entry.isPending && isUnsent ? icon('wait') : nothing;
      return html`<li class="row">${line(entry, sign)}</li>`;
    })}
  </ul>`;
}

const refusedLine = (entry: Line, change: RefusedChange) =>
  html`<li>
    <button class="row" @click=${tap(() => showChange(change))}>
      ${line(entry, icon('warning'))}
    </button>
  </li>`;

/** People may have written the word, too; ours comes last. Some lines have none. */
function asRefused(entry: Line): Line {
  const marked = entry.details.replace(/pending(?!.*pending)/is, 'refused');
  return { ...entry, details: marked === entry.details ? `${marked} (refused)` : marked };
}

function line(entry: Line, sign: unknown) {
  const date = parseQorDate(entry.dateCreated);
  return html`<span class="row-what">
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
    }`;
}
