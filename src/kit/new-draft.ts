/**
 * The draft of something new, such as a record. If the form opens with earlier input, or the user comes back
 * to it after an hour, a line above the fields says when it was begun and offers to start anew. Otherwise
 * people would type the next one over the last.
 *
 *     const typed = await newDraft({ draftKey: 'newMaterial', untouched: NOTHING, content }, signal);
 */
import { html, render } from 'lit-html';
import { CONST } from '../core/constants.ts';
import { formatTime } from '../core/text/dates.ts';
import { tap } from './controls/binding.ts';
import { draft, type Draft } from './drafts.ts';
import { attempt } from './failures.ts';
import './new-draft.css';
import { buildAnew, onTransition, openAnew } from './pages.ts';
import { isDialogOpen } from './idle.ts';
import { onForeground } from './foreground.ts';

export interface FormOptions<E extends object> {
  /** Names the form: `newInc`, and the record it belongs to if there can be several. */
  readonly draftKey: string;
  readonly untouched: E;
  /** Fields that keep the values they had when the user began to type, such as whom it is for. */
  readonly fixed?: readonly (keyof E)[];
  /** The element around the fields. */
  readonly content: HTMLElement;
}

export interface DraftOptions<E extends object> extends FormOptions<E> {
  /** Whether the stored draft was saved or discarded already, by another window or before a restart. */
  readonly isObsolete?: (stored: Partial<E>) => Promise<boolean>;
}

export interface Begun {
  /** When the user began, in milliseconds since 1970. */
  readonly at: number;
}

export async function newDraft<E extends object>(
  { draftKey, untouched, fixed = [], content, isObsolete }: DraftOptions<E>,
  signal: AbortSignal,
): Promise<Draft<E & Begun>> {
  const empty = { ...untouched, at: Date.now() };
  const typed = await draft<E & Begun>(draftKey, empty, signal, ['at', ...fixed], isObsolete);
  const showAge = () => showBegun(content, new Date(typed.value.at));
  if (typed.isUnsaved && !signal.aborted) showAge();
  const isOld = () => content.isConnected && Date.now() - typed.value.at > CONST.ONE_HOUR;
  // An empty form is opened anew, so that its defaults are those of now.
  const comeBack = () => {
    if (!isOld()) return;
    if (typed.isUnsaved || isDialogOpen()) showAge();
    else void attempt(openAnew);
  };
  onForeground(comeBack, signal);
  // What was entered in another window since would be lost if this form were saved as it is.
  const takeOver = async () => {
    const isContinued = await typed.isContinued();
    if (isContinued && content.isConnected && !isDialogOpen()) await buildAnew();
  };
  onForeground(() => void attempt(takeOver), signal);
  // A page that was opened from here may have filled in a field.
  onTransition(() => isOld() && showAge(), signal);
  return typed;
}

function showBegun(content: HTMLElement, at: Date): void {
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
