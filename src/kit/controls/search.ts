/** Finds one of thousands of rows: what is typed stands on top, the matches right below it. */
import { html, nothing, render } from 'lit-html';
import { onTransition } from '../pages.ts';
import { empty } from '../views/states.ts';
import { tap } from './binding.ts';
import './search.css';

export interface Search<Row> {
  /** What is searched for. */
  readonly label: string;
  readonly rows: readonly Row[];
  readonly textOf: (row: Row) => string;
  readonly groupOf?: ((row: Row) => string) | undefined;
  readonly own?: Own<Row> | undefined;
}

/** What the user types is taken as it stands, when they want that. */
export interface Own<Row> {
  /** In characters. */
  readonly longest: number;
  readonly toRow: (typed: string) => Row;
}

/** On screen at most: who doesn't see theirs types on. */
const SHOWN = 60;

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
  const texts = rows.map((row) => plain(`${groupOf(row)} ${textOf(row)}`));
  let found: Row | undefined;

  function draw(typed: string): void {
    const words = plain(typed).split(' ');
    const matches = rows.filter((_, index) => words.every((word) => texts[index]!.includes(word)));
    const text = typed.trim();
    const isOwn = own !== undefined && text !== '';
    render(
      html`<header>
          <input
            type="search"
            aria-label=${label}
            placeholder="Search ${label.toLowerCase()}"
            autocomplete="off"
            enterkeyhint=${own ? 'done' : 'search'}
            maxlength=${own?.longest ?? nothing}
            @input=${({ target }: Event) => draw((target as HTMLInputElement).value)}
            @keydown=${({ key }: KeyboardEvent) => key === 'Enter' && isOwn && take(own.toRow(text))}
          />
          <button class="plain" @click=${() => dialog.close()}>Cancel</button>
        </header>
        <ul class="rows" ?hidden=${matches.length === 0 && !isOwn}>
          ${
            isOwn
              ? html`<li>
                  <button class="row" @click=${tap(() => take(own.toRow(text)))}>
                    <span class="row-what"><span class="row-title">“${text}”</span></span>
                  </button>
                </li>`
              : nothing
          }
          ${matches.slice(0, SHOWN).map(
            (row) =>
              html`<li>
                <button class="row" @click=${tap(() => take(row))}>
                  <span class="row-what">
                    <span class="row-title">${textOf(row)}</span>
                    <span>${groupOf(row)}</span>
                  </span>
                </button>
              </li>`,
          )}
        </ul>
        ${
          matches.length === 0 && !isOwn
            ? empty({ title: 'None Found' })
            : html`<p>${matches.length > SHOWN ? `${matches.length - SHOWN} more` : ''}</p>`
        }`,
      dialog,
    );
  }
  function take(row: Row): void {
    found = row;
    dialog.close();
  }

  draw('');
  dialog.showModal();
  const over = new AbortController();
  // A notification may lead the user elsewhere.
  onTransition(() => dialog.close(), over.signal);
  await new Promise((resolve) => dialog.addEventListener('close', resolve, { once: true }));
  over.abort();
  dialog.remove();
  return found;
}

/** Without marks and capitals: "café" is found by "Cafe". */
function plain(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().trim();
}
