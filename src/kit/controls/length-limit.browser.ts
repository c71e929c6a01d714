import { render } from 'lit-html';
import { beforeEach, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { textField } from './fields.ts';

const holder = document.body.appendChild(document.createElement('div'));
const source = document.body.appendChild(document.createElement('textarea'));
let taken: readonly string[];
let field: HTMLTextAreaElement;

const note = () => holder.querySelector<HTMLElement>('.fault')?.innerText.trim();
const aloud = () => document.querySelector('#news .unseen')?.textContent!.trim();

beforeEach(() => {
  taken = [];
  draw('');
  field = holder.querySelector('textarea')!;
  document.body.click();
});

function draw(value: string): void {
  const change = (typed: string) => {
    taken = [...taken, typed];
    draw(typed);
  };
  render(textField({ id: 'txtNote', label: 'NOTE', value, change, longest: 10, lines: 3 }), holder);
}

/** `[…]` is selected, and replaced by what is put in. */
function fill(text: string): void {
  draw(text.replace(/[[\]]/g, ''));
  field.focus();
  const [start, end] = [text.indexOf('['), text.indexOf(']') - 1];
  if (start >= 0) field.setSelectionRange(start, end);
}

async function paste(text: string): Promise<void> {
  const { selectionStart, selectionEnd } = field;
  source.value = text;
  source.focus();
  source.select();
  await userEvent.copy();
  field.focus();
  field.setSelectionRange(selectionStart, selectionEnd);
  await userEvent.paste();
}

test.each([
  ['', 'x'.repeat(1151), '', '1,141 characters too long'],
  ['abcdefgh', 'xyz', 'abcdefgh', '1 character too long'],
  ['ab[cdefgh]', 'x\ny\nz\n7', 'abx\ny\nz\n7', undefined],
  ['ab[cd]efgh', 'x\ny\nz', 'abcdefgh', '1 character too long'],
])(
  'Of “%s” and a pasted text, what does not fit is not taken',
  async (before, text, after, says) => {
    fill(before);
    await paste(text);
    expect([field.value, note()]).toEqual([after, says]);
    expect(taken).toEqual(says ? [] : [after]);
    if (says) expect(aloud()).toBe(says);
  },
);

test('A title that is copied with its line break fits where it fits without', async () => {
  const title = { id: 'txtTitle', label: 'TITLE', value: '', longest: 10, change: () => {} };
  render(textField(title), holder);
  const [line] = holder.querySelectorAll('input');
  source.value = 'abcdefghij\n';
  source.select();
  await userEvent.copy();
  line!.focus();
  await userEvent.paste();
  expect([line!.value, note()]).toEqual(['abcdefghij', undefined]);
});

test('Once a text fits, nothing is said of the one before', async () => {
  fill('abc');
  await paste('x'.repeat(8));
  expect(note()).toBe('1 character too long');
  await paste('x'.repeat(7));
  expect([field.value, note()]).toEqual(['abcxxxxxxx', undefined]);
});

test('What is said is in sight, even where the field is only half', async () => {
  const room = document.body.appendChild(document.createElement('div'));
  room.style.cssText = 'height: 80px; overflow: auto';
  room.append(holder);
  draw('');
  field.focus({ preventScroll: true });
  await cdp().send('Input.insertText', { text: 'x'.repeat(20) });
  const bottomOf = (element: Element) => Math.floor(element.getBoundingClientRect().bottom);
  expect(bottomOf(holder.querySelector('.fault')!)).toBeLessThanOrEqual(bottomOf(room));
  room.replaceWith(holder);
});

test('A full field says so at the first key that does nothing, until there is room', async () => {
  fill('abcdefghi');
  await userEvent.keyboard('j');
  expect([field.value, note()]).toEqual(['abcdefghij', undefined]);
  await userEvent.keyboard('k');
  expect(note()).toBe('Full: no more than 10 characters');
  const said = document.querySelector('#news .unseen');
  await userEvent.keyboard('l{Enter}');
  expect(document.querySelector('#news .unseen')).toBe(said);
  await userEvent.keyboard('{Backspace}');
  expect([field.value, note()]).toEqual(['abcdefghi', undefined]);
});

test('A keyboard that writes word by word is told once that the end was cut', async () => {
  fill('abcdefgh');
  const type = (text: string) => {
    const position = { selectionStart: text.length, selectionEnd: text.length };
    return cdp().send('Input.imeSetComposition', { text, ...position });
  };
  await type('ij');
  expect(note()).toBeUndefined();
  await type('ijk');
  await cdp().send('Input.insertText', { text: 'ijkl' });
  expect([field.value, note()]).toEqual(['abcdefghij', 'Full: no more than 10 characters']);
  expect(taken.at(-1)).toBe('abcdefghij');
});

test('A text that is dropped where it does not fit stays where it was', async () => {
  fill('abcdefgh');
  source.value = 'from there, '.repeat(30);
  source.select();
  await userEvent.dragAndDrop(source, field);
  expect([source.value.length, field.value, note()]).toEqual([
    360,
    'abcdefgh',
    '358 characters too long',
  ]);
});

test('What was said is gone with the next tap elsewhere', async () => {
  fill('abcdefghij');
  await userEvent.keyboard('k');
  await userEvent.click(field);
  expect(note()).toBeDefined();
  source.click();
  expect(note()).toBeUndefined();
});
