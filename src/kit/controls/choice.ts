/**
 * Chooses one of several rows and gives back the row itself. A long list opens over the page and is
 * searched by typing.
 *
 *     choice({ id: 'ddFlag', label: 'FLAG', rows: flags, chosen: flag, choose: (flag) => { … } })
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { attempt } from '../failures.ts';
import { tap } from './binding.ts';
import { caption, type Captioned } from './caption.ts';
import { search, type Own } from './search.ts';

export interface Choice<Row> extends Captioned {
  readonly label: string;
  /** The label as it is drawn, where it is more than text. */
  readonly shown?: unknown;
  readonly rows: readonly Row[];
  /** Without one the first row is. */
  readonly chosen?: Row | undefined;
  readonly choose: (row: Row) => unknown;
  readonly textOf?: (row: Row) => string;
  /** The heading that a row stands under, '' for none. */
  readonly groupOf?: (row: Row) => string;
  /** The user may also enter what is no row. */
  readonly own?: Own<Row>;
}

/** More rows than a thumb likes to scroll through. */
const MANY = 30;

export function choice<Row extends { readonly name: string }>(choice: Choice<Row>): TemplateResult;
export function choice<Row>(
  choice: Choice<Row> & { readonly textOf: (row: Row) => string },
): TemplateResult;
export function choice<Row>(all: Choice<Row>): TemplateResult {
  const { id, label, shown = label, rows, choose, isRequired, own } = all;
  const textOf = all.textOf ?? ((row: Row) => (row as { readonly name: string }).name);
  const chosen = all.chosen ?? rows[0];
  if (rows.length > MANY || own) {
    const searchFor = async () => {
      const found = await search({ label, rows, textOf, groupOf: all.groupOf, own });
      // As in a short list, nothing has changed then.
      if (found && found !== chosen) await choose(found);
    };
    return html`<div class="field">
      ${caption({ ...all, label: shown })}
      <button class="select" id=${id} aria-labelledby="${id}Label ${id}" @click=${tap(searchFor)}>
        ${chosen && textOf(chosen)}
      </button>
    </div>`;
  }
  const option = (row: Row) =>
    html`<option value=${rows.indexOf(row)} .selected=${live(row === chosen)}>
      ${textOf(row)}
    </option>`;
  const change = ({ target }: Event) => {
    const row = rows[Number((target as HTMLSelectElement).value)];
    if (row) void attempt(() => choose(row));
  };
  return html`<label class="field">
    ${caption({ ...all, label: shown })}
    <select id=${id} aria-required=${isRequired ?? false} @change=${change}>
      ${grouped(rows, all.groupOf).map(([name, members]) =>
        name
          ? html`<optgroup label=${name}>${members.map(option)}</optgroup>`
          : members.map(option),
      )}
    </select>
  </label>`;
}

/** The rows under their headings, both in the order in which they first appear. */
function grouped<Row>(
  rows: readonly Row[],
  groupOf: (row: Row) => string = () => '',
): [string, Row[]][] {
  return [...Map.groupBy(rows, groupOf)];
}
