/**
 * A field to choose one of several rows; `choose` gets the row itself. A long list opens in a dialog with a
 * search.
 *
 *     choice({ id: 'ddFlag', label: 'FLAG', rows: flags, chosen: flag, choose: (flag) => { … } })
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { attempt } from '../failures.ts';
import { tap } from './binding.ts';
import { caption, type Captioned } from './caption.ts';
import { search, type Own } from './search.ts';

export interface Choice<Row> extends Captioned {
  readonly label: string;
  /** How the label is drawn, if it is more than text. */
  readonly shown?: unknown;
  readonly rows: readonly Row[];
  /** By default the first row. */
  readonly chosen?: Row | undefined;
  readonly choose: (row: Row) => unknown;
  readonly textOf?: (row: Row) => string;
  /** The heading above a row, '' for none. */
  readonly groupOf?: (row: Row) => string;
  /** Lets the user enter something that is not among the rows. */
  readonly own?: Own<Row>;
}

/** A list with more rows than this is searched, not scrolled. */
const MANY = 30;

export function choice<Row extends { readonly name: string }>(choice: Choice<Row>): TemplateResult;
export function choice<Row>(
  choice: Choice<Row> & { readonly textOf: (row: Row) => string },
): TemplateResult;
export function choice<Row>(field: Choice<Row>): TemplateResult {
  const { id, label, shown = label, rows, choose, isRequired, own } = field;
  const textOf = field.textOf ?? ((row: Row) => (row as { readonly name: string }).name);
  const chosen = field.chosen ?? rows[0];
  if (rows.length > MANY || own) {
    const searchFor = async () => {
      const found = await search({ label, rows, textOf, groupOf: field.groupOf, own });
      // Like a short list, reports only a row that wasn't chosen before.
      // The button must not be busy for as long as that takes: the user may choose again meanwhile.
      if (found !== undefined && found !== chosen) void attempt(() => choose(found));
    };
    return html`<div class="field">
      ${caption({ ...field, label: shown })}
      <button class="select" id=${id} aria-labelledby="${id}Label ${id}" @click=${tap(searchFor)}>
        ${chosen === undefined ? nothing : textOf(chosen)}
      </button>
    </div>`;
  }
  const option = (row: Row) =>
    html`<option value=${rows.indexOf(row)} .selected=${live(row === chosen)}>
      ${textOf(row)}
    </option>`;
  const change = ({ target }: Event) => {
    const row = rows[Number((target as HTMLSelectElement).value)];
    if (row !== undefined) void attempt(() => choose(row));
  };
  return html`<label class="field">
    ${caption({ ...field, label: shown })}
    <select id=${id} aria-required=${isRequired ?? false} @change=${change}>
      ${grouped(rows, field.groupOf).map(([name, members]) =>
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
