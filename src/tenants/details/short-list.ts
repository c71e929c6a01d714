/** The lists on a tenant's page. They show ten rows, and ten more each time that the user asks for them. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { seeMore } from '../../kit/views/rows.ts';
import type { Props } from './props.ts';

const ROWS = 10;

interface Shown<T> {
  /** The id of the list's element. */
  readonly id: string;
  readonly rows: readonly T[];
  /** Identifies a row when others are added before it, as well as the server's data allows. */
  readonly idOf: (row: T) => string;
  readonly row: (row: T, index: number) => TemplateResult;
}

export function shortList<T>(
  list: Shown<T>,
  { view: { most }, changeView }: Props,
): TemplateResult {
  const { id, rows } = list;
  const shown = most[id] ?? ROWS;
  const grow = () => changeView({ most: { ...most, [id]: shown + ROWS } });
  return html`${fullList({ ...list, rows: rows.slice(0, shown) })}
  ${rows.length > shown ? seeMore(grow) : nothing}`;
}

export function fullList<T>({ id, rows, idOf, row }: Shown<T>): TemplateResult {
  const keys = uniqueKeys(rows.map(idOf));
  return html`<ul class="rows" id=${id} ?hidden=${rows.length === 0}>
    ${repeat(rows, (_, index) => keys[index], row)}
  </ul>`;
}

/** Makes the ids unique: two documents may have the same name. */
function uniqueKeys(ids: readonly string[]): readonly string[] {
  const times = new Map<string, number>();
  return ids.map((id) => {
    const time = (times.get(id) ?? 0) + 1;
    times.set(id, time);
    return `${id} ${time}`;
  });
}
