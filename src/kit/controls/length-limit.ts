/**
 * Keeps a text that doesn't fit out of its field, and says there by how much it is too long. Browsers cut it
 * at the field's `maxlength` without a word.
 */
import { html, render } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { sayAloud } from '../news.ts';
import { icon } from '../views/icons.ts';

type Field = HTMLInputElement | HTMLTextAreaElement;

/** What is said at the moment, and in which field. */
let said: { readonly text: string; readonly field: Field; readonly note: HTMLElement } | undefined;

/** Gets whatever is put into a field: by a key, the keyboard's suggestions, dictation, or from elsewhere. */
function limit(event: InputEvent | DragEvent): void {
  const field = event.target as Field;
  if (!(field.maxLength > 0)) return;
  const added = addedBy(event);
  const room = field.maxLength - field.value.length + selectedIn(field);
  if (added === 0 || added <= room) return;
  // Keyboards write a word letter by letter, and can't be stopped: the browser cuts it when it is complete.
  if (added === 1 || !event.cancelable) {
    const text = `${STRINGS.FIELD_FULL}${inWords(field.maxLength)} ${STRINGS.CHARACTERS}`;
    if (said?.field !== field || said.text !== text) say(field, text);
    return;
  }
  event.preventDefault();
  say(field, sayExcess(added - room));
}

function addedBy(event: InputEvent | DragEvent): number {
  if ('inputType' in event && event.inputType === 'insertLineBreak') {
    return event.target instanceof HTMLTextAreaElement ? 1 : 0;
  }
  const inputText = 'data' in event ? event.data : undefined;
  const text = inputText ?? event.dataTransfer?.getData('text/plain') ?? '';
  // In a field every line break is one character.
  return text.replaceAll('\r\n', '\n').length;
}

const selectedIn = ({ selectionStart, selectionEnd }: Field) =>
  (selectionEnd ?? 0) - (selectionStart ?? 0);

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
  said = { text, field, note };
  sayAloud(text);
}

function unsay(): void {
  said?.note.remove();
  said = undefined;
}

addEventListener('beforeinput', limit, true);
// Stopped only afterwards, a text from another field would be gone from there, too.
addEventListener('drop', limit, true);
addEventListener('input', ({ target }) => {
  if (target === said?.field && said.field.value.length < said.field.maxLength) unsay();
});
// Not as soon as the field loses the focus: that would move what the user is about to tap.
addEventListener('click', ({ target }) => target !== said?.field && unsay(), true);
