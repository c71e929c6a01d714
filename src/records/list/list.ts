/**
 * A list of records on screen. What the device has is there at once, and again after every change;
 * it is filtered and sorted whole before the first fifty rows are shown, so that nothing urgent
 * stays out of reach.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { onMinute } from '../../kit/minutes.ts';
import { icon } from '../../kit/views/icons.ts';
import { seeMore, type Badge } from '../../kit/views/rows.ts';
import { empty, type Message } from '../../kit/views/states.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';
import { onWaiting, Unsent } from '../unsent.ts';
import { watching, type Watched } from '../watch.ts';
import { Fetching, type Fetched } from './fetching.ts';
import './list.css';

export interface RowProps {
  /** In milliseconds since 1970. */
  readonly now: number;
  /** Says of the record with this key what the server doesn't have: changes that wait, or were refused. */
  readonly unsentBadges: (keys: readonly string[]) => readonly Badge[];
}

/** What is said below the title of an empty list. */
export type Hint = Omit<Message, 'title'>;

interface RecordList<Row> extends Fetched {
  /** The id of the list's element. */
  readonly id: string;
  /** Undefined while it has never been loaded. */
  readonly rows: Watched<readonly Row[] | undefined>;
  /** Filters and sort; when the user has chosen they draw the list from its top, or fetch it anew. */
  readonly controls?: (redraw: () => void, renew: () => Promise<void>) => unknown;
  /** The rows that the user wants to see, in their order. */
  readonly arrange: (rows: readonly Row[], now: number) => readonly Row[];
  /** Stands above all rows in a series that have it in common, with their number. */
  readonly heading?: (row: Row, now: number) => string;
  /** Whether the user can have more rows than the first ones. */
  readonly canGrow?: () => boolean;
  /** So many rows at a time: fifty where nothing is said. */
  readonly step?: number;
  /** Said of a list without rows, and what the user can do about it. */
  readonly none?: string;
  /** `hidden` are those that `arrange` leaves out; the rest is as for `controls`. */
  readonly hint?: (hidden: number, redraw: () => void, renew: () => Promise<void>) => Hint;
  readonly idOf: (row: Row) => string;
  readonly row: (row: Row, index: number, props: RowProps) => TemplateResult;
}

const STEP = 50;

/** Shows the list until the signal ends; `setLoading` says whether it is being fetched. */
export async function showList<Row>(
  { none = STRINGS.NONE_FOUND, hint = () => ({}), step = STEP, ...list }: RecordList<Row>,
  holder: HTMLElement,
  setLoading: (isLoading: boolean) => void,
  signal: AbortSignal,
): Promise<void> {
  let all: readonly Row[] | undefined;
  /** Until then what an earlier visit has drawn stays. */
  let isRead = false;
  const unsent = new Unsent();
  let isWaiting = false;
  /** Rows on screen at most. */
  let most = step;
  const fetching = new Fetching(list, draw);

  function show(rows: readonly Row[] | undefined): void {
    all = rows;
    isRead = true;
    draw();
  }

  function draw(): void {
    if (signal.aborted || !isRead) return;
    const props = {
      now: Date.now(),
      unsentBadges: (keys: readonly string[]) => unsent.badges(keys),
    };
    const rows = list.arrange(all ?? [], props.now);
    const headings = headingsOf(rows, props.now);
    const focused = document.activeElement as HTMLElement;
    const isHere = holder.contains(focused);
    const index = rowsShown().indexOf(focused);
    render(
      html`${list.controls?.(rearrange, choose)} ${all ? age() : nothing}
        <ul class="rows" id=${list.id} ?hidden=${rows.length === 0}>
          ${repeat(rows.slice(0, most), list.idOf, (row, index) => [
            headings.get(row) ?? nothing,
            list.row(row, index, props),
          ])}
        </ul>
        ${below(rows.length)}`,
      holder,
    );
    setLoading(fetching.isUnderWay && all !== undefined);
    if (isHere && document.activeElement !== focused) goOnFrom(focused, index);
  }

  const rowsShown = () => [...holder.querySelectorAll<HTMLElement>(`#${list.id} .row`)];

  /** A row that has moved has lost the focus. What is gone leaves it to the row in its place, or the first. */
  function goOnFrom(focused: HTMLElement, index: number): void {
    const rows = rowsShown();
    const next = focused.isConnected ? focused : (rows[Math.max(index, 0)] ?? rows.at(-1));
    (next ?? holder.closest('.page')?.querySelector('h1'))?.focus({ preventScroll: true });
  }

  /** By the rows that they stand above. */
  function headingsOf(rows: readonly Row[], now: number): ReadonlyMap<Row, unknown> {
    const series: { words: string; first: Row; count: number }[] = [];
    for (const row of list.heading ? rows : []) {
      const words = list.heading!(row, now);
      const last = series.at(-1);
      if (last?.words === words) last.count += 1;
      else series.push({ words, first: row, count: 1 });
    }
    return new Map(
      series.map(({ words, first, count }) => [
        first,
        html`<li class="heading"><h2>${words} (${count})</h2></li>`,
      ]),
    );
  }

  /** Why what was looked up may not be so any more. */
  function age(): unknown {
    if (!list.needsNetwork?.() || fetching.isUnderWay || (isOnline() && !isWaiting)) return nothing;
    return html`<p class="list-age" role="status">
      ${icon(isOnline() ? 'upload' : 'offline')}
      ${isOnline() ? 'Changes wait to be sent.' : 'No network.'} This list may be out of date.
    </p>`;
  }

  function below(count: number): unknown {
    if (count > 0) {
      if (list.canGrow?.()) return count > most ? seeMore(grow) : nothing;
      return count >= most ? html`<p id="message_1000">${STRINGS.ONLINE_MESSAGE}</p>` : nothing;
    }
    if (all) return empty({ title: none, ...hint(all.length, rearrange, choose) });
    return fetching.state;
  }

  /** Other rows are asked for: until they are there, those that were had before are shown, or none. */
  async function choose(): Promise<void> {
    most = step;
    await reread();
    await fetching.renew();
  }

  function rearrange(): void {
    most = step;
    draw();
  }

  function grow(): void {
    most += step;
    draw();
  }

  const reread = watching(list.rows, show, signal);
  onMinute(draw, signal);
  // It may have other rows without a network.
  onOnline(() => void reread(), signal);
  if (list.needsNetwork) {
    void onWaiting((now) => {
      isWaiting = now;
      draw();
    }, signal);
  }
  unsent.follow(draw, signal);
  await reread();
  await keepFresh(fetching.renew, signal);
}
