/**
 * Keeps a text that doesn't fit out of its field, and says there by how much it is too long. Browsers cut it
 * at the field's `maxlength` without a word.
 */
import { html, render } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { asInField } from '../../core/text/line-breaks.ts';
import { sayAloud } from '../news.ts';
import { icon } from '../views/icons.ts';

type Field = HTMLInputElement | HTMLTextAreaElement;

/** What is said at the moment, and in which field. */
let said: { readonly text: string; readonly field: Field; readonly note: HTMLElement } | undefined;

/** Judges whatever is put in: by a key, the keyboard's suggestions, dictation, or from elsewhere. */
function limit(event: Event): void {
  const field = event.target as Field;
  if (!(field.maxLength > 0)) return;
  const added = lengthIn(field, (event as InputEvent).data ?? '');
  const room = field.maxLength - field.value.length + selectedIn(field);
  if (added === 0 || added <= room) return;
  // Keyboards write a word letter by letter, and can't be stopped: the browser cuts it when it is complete.
  if (added === 1 || !event.cancelable) {
    if (said?.field !== field || said.text !== sayFull(field)) say(field, sayFull(field));
    return;
  }
  event.preventDefault();
  say(field, sayExcess(added - room));
}

/** A field of one line drops the line breaks at the end, which come with copied cells. */
function lengthIn(field: Field, text: string): number {
  const taken = asInField(text);
  return (field instanceof HTMLInputElement ? taken.replace(/\n+$/, '') : taken).length;
}

const selectedIn = ({ selectionStart, selectionEnd }: Field) =>
  (selectionEnd ?? 0) - (selectionStart ?? 0);

const sayFull = ({ maxLength }: Field) =>
  `${STRINGS.FIELD_FULL}${inWords(maxLength)} ${STRINGS.CHARACTERS}`;

const sayExcess = (count: number) =>
  count === 1 ? STRINGS.EXCESS_OF_ONE : `${inWords(count)}${STRINGS.EXCESS}`;

/** Such as 1,141. */
const inWords = (count: number) => count.toLocaleString('en');

function say(field: Field, text: string): void {
  unsay();
  const note = document.createElement('span');
  note.className = 'fault';
  // Read aloud once, and not as a part of the field's name.
  note.ariaHidden = 'true';
  render(html`${icon('warning')}${text}`, note);
  (field.closest('.field') ?? field.parentElement!).append(note);
  note.scrollIntoView({ block: 'nearest' });
  said = { text, field, note };
  sayAloud(text);
}

function unsay(): void {
  said?.note.remove();
  said = undefined;
}

// The first one has the whole text on iPhones, too, and comes before a dragged text has left its field. Only the
// second one tells of words that are still being written.
for (const type of ['textInput', 'beforeinput']) addEventListener(type, limit, true);
addEventListener('input', ({ target }) => {
  if (!said || target !== said.field) return;
  const { field, text } = said;
  const isStillFull = text === sayFull(field) && field.value.length >= field.maxLength;
  if (!isStillFull) unsay();
});
// Not as soon as the field loses the focus: that would move what the user is about to tap.
addEventListener('click', ({ target }) => target !== said?.field && unsay(), true);
