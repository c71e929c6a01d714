/**
 * A list of records on screen. The stored rows are shown at once, and again after every change. All of them
 * are filtered and sorted before the first fifty are drawn, so that the urgent ones are always among these.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { isOnline, onOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { onMinute } from '../../kit/minutes.ts';
import { painted } from '../../kit/painted.ts';
import { icon } from '../../kit/views/icons.ts';
import { seeMore, type Badge } from '../../kit/views/rows.ts';
import { empty, loading, type Action, type Message } from '../../kit/views/states.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';
import { onWaiting, Unsent } from '../unsent.ts';
import { watching, type Watched } from '../watch.ts';
import { Fetching, type Fetched } from './fetching.ts';
import './list.css';

export interface RowProps {
  /** In milliseconds since 1970. */
  readonly now: number;
  /** The badges for waiting and refused changes of the record with these keys. */
  readonly unsentBadges: (keys: readonly string[]) => readonly Badge[];
}

/**
 * For a choice that needs other rows: shows what is stored of them, and fetches them. `chosen` tells whether they
 * can be had, where that has to be found out first. If it takes a while, the list counts as loading.
 */
export type Renew = (chosen?: Promise<boolean>) => Promise<void>;

/** What is shown below the title of an empty list. */
export type Hint = Omit<Message, 'title'>;

/** What a hint may be made of. */
export interface HintProps {
  /** The number of rows that `arrange` leaves out. */
  readonly hidden: number;
  readonly redraw: () => void;
  readonly renew: Renew;
}

export interface RecordList<Row> extends Fetched {
  /** The id of the list's element. */
  readonly id: string;
  /** Undefined if the list was never loaded. */
  readonly rows: Watched<readonly Row[] | undefined>;
  /** Filters and sort order. After a choice they call `redraw`, or `renew` if other rows are needed. */
  readonly controls?: (redraw: () => void, renew: Renew) => unknown;
  /** The rows that the user wants to see, in their order. */
  readonly arrange: (rows: readonly Row[], now: number) => readonly Row[];
  /** Calls its listener when `arrange` has something new without any choice of the user's, until the signal ends. */
  readonly redrawOn?: (listener: () => void, signal: AbortSignal) => void;
  /** The heading of a row. Successive rows with the same heading share it, and it says how many they are. */
  readonly heading?: (row: Row, now: number) => string;
  /** Whether the user can have more rows shown than the first ones. */
  readonly canGrow?: () => boolean;
  /** A button below the last row, after which `arrange` returns further rows. */
  readonly further?: () => Action | undefined;
  /** How many rows are shown at a time; by default fifty. */
  readonly step?: number;
  /** The title of an empty list. */
  readonly none?: string;
  /** What the user can do about an empty list. */
  readonly hint?: (props: HintProps) => Hint;
  readonly idOf: (row: Row) => string;
  readonly row: (row: Row, index: number, props: RowProps) => TemplateResult;
}

const STEP = 50;
/** In milliseconds. A quicker choice shows no spinner in place of the rows. */
const MENTION_AFTER = 200;
/** Slightly more rows than a phone shows. They are drawn first, the others right behind them. */
const IN_SIGHT = 12;

/** Shows the list until the signal ends; `setLoading` is told whether it is being fetched. */
export async function showList<Row>(
  { none = STRINGS.NONE_FOUND, hint = () => ({}), step = STEP, ...list }: RecordList<Row>,
  holder: HTMLElement,
  setLoading: (isLoading: boolean) => void,
  signal: AbortSignal,
): Promise<void> {
  let all: readonly Row[] | undefined;
  /** Before that, what an earlier visit has drawn stays on screen. */
  let isRead = false;
  const unsent = new Unsent();
  let isWaiting = false;
  /** A list that is still there from an earlier visit keeps all rows, so that its scroll position holds. */
  let areAllDrawn = rowsShown().length > 0;
  /** Rows on screen at most. */
  let most = Math.max(step, rowsShown().length);
  const fetching = new Fetching({ ...list, renew: fetchRows }, draw);
  /** Choices for which the user has been waiting a while: the rows are still those of the last one. */
  const awaited = new Set<Promise<boolean>>();

  function show(rows: readonly Row[] | undefined): void {
    all = rows;
    isRead = true;
    draw();
    if (!areAllDrawn) void painted().then(drawAll);
  }

  function drawAll(): void {
    if (areAllDrawn) return;
    areAllDrawn = true;
    draw();
  }

  function draw(): void {
    if (signal.aborted || !isRead) return;
    const props = {
      now: Date.now(),
      unsentBadges: (keys: readonly string[]) => unsent.badges(keys),
    };
    const rows = awaited.size > 0 ? [] : list.arrange(all ?? [], props.now);
    const headings = headingsOf(rows, props.now);
    const focused = document.activeElement as HTMLElement;
    const isHere = holder.contains(focused);
    const index = rowsShown().indexOf(focused);
    render(
      html`${list.controls?.(rearrange, choose)} ${all ? staleNote() : nothing}
        <ul class="rows" id=${list.id} ?hidden=${rows.length === 0}>
          ${repeat(rows.slice(0, areAllDrawn ? most : IN_SIGHT), list.idOf, (row, index) => [
            headings.get(row) ?? nothing,
            list.row(row, index, props),
          ])}
        </ul>
        ${areAllDrawn || rows.length <= IN_SIGHT ? below(rows.length) : nothing}`,
      holder,
    );
    setLoading(fetching.isUnderWay && all !== undefined);
    if (isHere && document.activeElement !== focused) restoreFocus(focused, index);
  }

  function rowsShown(): HTMLElement[] {
    return [...holder.querySelectorAll<HTMLElement>(`#${list.id} .row`)];
  }

  /** A row that was moved has lost the focus and gets it back. If it is gone, the row in its place does. */
  function restoreFocus(focused: HTMLElement, index: number): void {
    const rows = rowsShown();
    const next = focused.isConnected ? focused : (rows[Math.max(index, 0)] ?? rows.at(-1));
    (next ?? holder.closest('.page')?.querySelector('h1'))?.focus({ preventScroll: true });
  }

  /** By the first row below each heading. */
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

  /** Warns that the results of a lookup may be out of date. */
  function staleNote(): unknown {
    if (!list.needsNetwork?.() || fetching.isUnderWay || (isOnline() && !isWaiting)) return nothing;
    return html`<p class="list-age" role="status">
      ${icon(isOnline() ? 'upload' : 'offline')}
      ${isOnline() ? 'Changes wait to be sent.' : 'No network.'} This list may be out of date.
    </p>`;
  }

  function below(count: number): unknown {
    if (count > 0) {
      if (list.canGrow?.()) return count > most ? seeMore(grow) : seeFurther();
      return count >= most ? html`<p id="message_1000">${STRINGS.ONLINE_MESSAGE}</p>` : nothing;
    }
    if (awaited.size > 0) return loading(`Loading ${list.noun}`);
    if (!all) return fetching.state;
    const props = { hidden: all.length, redraw: rearrange, renew: choose };
    return [empty({ title: none, ...hint(props) }), seeFurther()];
  }

  function seeFurther(): unknown {
    const further = list.further?.();
    if (!further) return nothing;
    return seeMore(() => {
      further.run();
      grow();
    }, further.label);
  }

  async function choose(chosen = Promise.resolve(true)): Promise<void> {
    const wait = setTimeout(() => {
      awaited.add(chosen);
      draw();
    }, MENTION_AFTER);
    try {
      if (!(await chosen)) return;
      most = step;
      await reread();
    } finally {
      clearTimeout(wait);
      awaited.delete(chosen);
      draw();
    }
    await fetching.renew();
  }

  /** The first rows are awaited: until they are read, the list would count as one that could not be loaded. */
  async function fetchRows(): Promise<void> {
    await list.renew();
    if (!all) await reread();
  }

  /** In another order, the rows that the user wants to see first are at the top again. */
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
  list.redrawOn?.(draw, signal);
  // Without a network it may have other rows.
  onOnline(() => void reread(), signal);
  if (list.needsNetwork) {
    void onWaiting((isAnyWaiting) => {
      isWaiting = isAnyWaiting;
      draw();
    }, signal);
  }
  unsent.follow(draw, signal);
  await reread();
  await keepFresh(fetching.renew, signal);
}
