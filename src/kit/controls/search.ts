/** A dialog that finds one of thousands of rows by a part of its name. */
import { html, nothing, render } from 'lit-html';
import { empty } from '../views/states.ts';
import { tap } from './binding.ts';
import './search.css';

interface Search<Row> {
  /** What is searched for. */
  readonly label: string;
  readonly rows: readonly Row[];
  readonly textOf: (row: Row) => string;
  readonly groupOf?: ((row: Row) => string) | undefined;
  readonly own?: Own<Row> | undefined;
}

/** Lets the user take what they have typed in place of a row, unless a row has exactly that name. */
export interface Own<Row> {
  /** In characters. */
  readonly longest: number;
  readonly toRow: (typed: string) => Row;
}

/** The most rows that are drawn. Typing more of the name leaves fewer. */
const SHOWN = 60;
/** The same if the typed text is offered below the rows, so that it stays in sight. */
const SHOWN_ABOVE = 5;

/** The row that the user taps; undefined when they close the search. */
export async function search<Row>({
  label,
  rows,
  textOf,
  groupOf = () => '',
  own,
}: Search<Row>): Promise<Row | undefined> {
  const dialog = document.body.appendChild(document.createElement('dialog'));
  dialog.className = 'search';
  const title = `Search ${label.toLowerCase()}`;
  dialog.ariaLabel = title;
  const texts = rows.map((row) => plain(`${groupOf(row)} ${textOf(row)}`));
  let found: Row | undefined;

  function draw(typed: string): void {
    const words = plain(typed).split(' ');
    const matches = rows.filter((_, index) => words.every((word) => texts[index]!.includes(word)));
    const text = typed.trim();
    const namesake = matches.find((row) => plain(textOf(row)) === plain(typed));
    const asTyped = own && text && !namesake ? own.toRow(text) : undefined;
    const most = asTyped ? SHOWN_ABOVE : SHOWN;
    const chosenByEnter = own && text ? (namesake ?? asTyped) : undefined;
    render(
      html`<header>
          <div class="field">
            <input
              type="search"
              aria-label=${label}
              placeholder=${title}
              autocomplete="off"
              enterkeyhint=${own ? 'done' : 'search'}
              maxlength=${own?.longest ?? nothing}
              @input=${({ target }: Event) => draw((target as HTMLInputElement).value)}
              @keydown=${({ key }: KeyboardEvent) => key === 'Enter' && chosenByEnter && take(chosenByEnter)}
            />
          </div>
          <button class="plain" @click=${() => dialog.close()}>Cancel</button>
        </header>
        <p class="unseen" role="status">${typed ? `${matches.length} found` : ''}</p>
        <ul class="rows" ?hidden=${matches.length === 0 && !asTyped}>
          ${matches.slice(0, most).map((row) => entry(row, textOf(row)))}
          ${asTyped ? entry(asTyped, `“${text}”`) : nothing}
        </ul>
        ${
          matches.length === 0 && !asTyped
            ? empty({ title: 'None Found' })
            : html`<p>${matches.length > most ? `${matches.length - most} more` : ''}</p>`
        }`,
      dialog,
    );
  }
  const entry = (row: Row, title: string) =>
    html`<li>
      <button class="row" @click=${tap(() => take(row))}>
        <span class="row-what">
          <span class="row-title">${title}</span>
          <span>${groupOf(row)}</span>
        </span>
      </button>
    </li>`;

  function take(row: Row): void {
    found = row;
    dialog.close();
  }

  draw('');
  dialog.showModal();
  await new Promise((resolve) => dialog.addEventListener('close', resolve, { once: true }));
  dialog.remove();
  return found;
}

/** Without accents and capitals, so that "Cafe" finds "café". */
function plain(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().trim();
}
