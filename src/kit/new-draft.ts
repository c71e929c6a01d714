/**
 * The draft of something new. Where it opens with words from before, or the user comes back to it after
 * hours, a line above its fields says since when they are there, and they can begin anew: nobody types the
 * next one over the last.
 *
 *     const typed = await newDraft({ draftKey: 'newMaterial', untouched: NOTHING, content }, signal);
 */
import { html, render } from 'lit-html';
import { formatTime } from '../core/text/dates.ts';
import { tap } from './controls/binding.ts';
import { draft, type Draft } from './drafts.ts';
import { attempt } from './failures.ts';
import './new-draft.css';
import { onTransition, openAnew } from './pages.ts';
import { isDialogOpen } from './idle.ts';
import { onReturn } from './return.ts';

export interface FormOptions<E extends object> {
  /** Names what is entered: `newInc`, and for whom where others ask for such a record. */
  readonly draftKey: string;
  readonly untouched: E;
  /** What of it stays as it was at the first word, such as for whom it is. */
  readonly fixed?: readonly (keyof E)[];
  /** Holds the fields. */
  readonly content: HTMLElement;
}

export interface DraftOptions<E extends object> extends FormOptions<E> {
  /** Whether what was left of it was saved or given up since: elsewhere, or just before the client ended. */
  readonly isObsolete?: (left: Partial<E>) => Promise<boolean>;
}

export interface Begun {
  /** When the user began, in milliseconds since 1970. */
  readonly at: number;
}

export async function newDraft<E extends object>(
  { draftKey, untouched, fixed = [], content, isObsolete }: DraftOptions<E>,
  signal: AbortSignal,
): Promise<Draft<E & Begun>> {
  const nothing = { ...untouched, at: Date.now() };
  const typed = await draft<E & Begun>(draftKey, nothing, signal, ['at', ...fixed], isObsolete);
  const sayWhen = () => sayBegun(content, new Date(typed.value.at));
  if (typed.isUnsaved && !signal.aborted) sayWhen();
  const isOld = () => content.isConnected && Date.now() - typed.value.at > AN_HOUR;
  // Who comes back after hours to a form that they had left empty begins now.
  const comeBack = () => {
    if (!isOld()) return;
    if (typed.isUnsaved || isDialogOpen()) sayWhen();
    else void attempt(openAnew);
  };
  onReturn(comeBack, signal);
  // The page that lay above it may bring something along.
  onTransition(() => isOld() && sayWhen(), signal);
  return typed;
}

const AN_HOUR = 60 * 60 * 1000;

function sayBegun(content: HTMLElement, at: Date): void {
  const before = content.previousElementSibling;
  const line = before?.matches('.begun') ? (before as HTMLElement) : document.createElement('p');
  line.className = 'begun';
  content.before(line);
  render(
    html`Begun ${at.getMonth() + 1}/${at.getDate()}, ${formatTime(at).replace(/^0/, '')}
      <button class="plain" id="btnStartAnew" @click=${tap(openAnew)}>Start Anew</button>`,
    line,
  );
}
