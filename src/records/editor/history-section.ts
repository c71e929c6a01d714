/** The history of a record on its screen. Changes that the server doesn't have are marked. */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { RefusedChange } from '../../core/queue/queue.ts';
import { timeOf } from '../../core/queue/write.ts';
import { formatDate, formatTime, parseQorDate } from '../../core/text/dates.ts';
import { tap } from '../../kit/controls/binding.ts';
import { sayWhat } from '../../kit/say-change.ts';
import { icon } from '../../kit/views/icons.ts';
import { pendingEntry, type HistoryEntry } from '../history.ts';
import { showChange } from '../refused-rows.ts';
import type { SectionProps } from './section.ts';
import './history-section.css';

interface Ids {
  readonly section: string;
  readonly list: string;
}

interface Line extends HistoryEntry {
  /** Further lines below the first one. */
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
 * A list of history entries or the like, such as comments. A refused change keeps its line, even after the
 * record was read again, also while it waits to be sent once more; a tap on the line shows what can be done
 * about it.
 */
export function historyLines(
  id: string,
  entries: readonly Line[],
  { isUnsent, refused }: Pick<Shown, 'isUnsent' | 'refused'>,
): TemplateResult {
  const refusals = new Map(refused.map((change) => [timeOf(change.write), change]));
  const pending = new Set(entries.flatMap(({ isPending, tz }) => (isPending ? tz : [])));
  const withoutEntry = refused.filter(({ write }) => !pending.has(timeOf(write))).toReversed();
  return html`<ul class="rows history" id=${id}>
    ${withoutEntry.map((change) => {
      const at = new Date(timeOf(change.write));
      return refusedLine(pendingEntry(`${sayWhat(change)} ${outcomeOf(change)}`, at), change);
    })}
    ${entries.map((entry) => {
      const refusal = entry.isPending && refusals.get(entry.tz);
      if (refusal && !refusal.isWaiting)
        return refusedLine(asRefused(entry, outcomeOf(refusal)), refusal);
      const sign = entry.isPending && isUnsent ? icon('wait') : nothing;
      return html`<li class="row">${line(entry, sign)}</li>`;
    })}
  </ul>`;
}

const refusedLine = (entry: Line, change: RefusedChange) =>
  html`<li>
    <button class="row" @click=${tap(() => showChange(change))}>
      ${line(entry, icon(change.isWaiting ? 'wait' : 'warning'))}
    </button>
  </li>`;

/** Replaces the last "pending": an earlier one may be from the user's own text. Some entries have none. */
function asRefused(entry: Line, outcome: string): Line {
  const marked = entry.details.replace(/pending(?!.*pending)/is, outcome);
  return { ...entry, details: marked === entry.details ? `${marked} (${outcome})` : marked };
}

const outcomeOf = ({ isConflict, isWaiting }: RefusedChange) =>
  isWaiting ? 'pending' : isConflict ? 'not sent' : 'refused';

function line(entry: Line, sign: unknown) {
  const date = parseQorDate(entry.dateCreated);
  return html`<span class="row-what">
      <strong class="row-title lines">${sign} ${entry.details}</strong>
      ${entry.more?.map((text) => html`<strong class="row-title lines">${text}</strong>`)}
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
