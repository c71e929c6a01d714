import { html, render } from 'lit-html';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { tap } from './controls/binding.ts';
import { registerPages, resetTo, transition } from './pages.ts';
import { turn, whileUserWaits } from './turns.ts';

declare module './pages.ts' {
  interface Pages {
    pageHere: void;
    pageThere: void;
  }
}
const page = async () => ({ markup: '<h1>Page</h1>' });
registerPages({ pageHere: page, pageThere: page });

const press = (name: string) => userEvent.click(document.querySelector(`#${name}`)!);

test.each<[string, boolean, () => unknown]>([
  ['nothing else', true, () => {}],
  ['the same button again', true, () => press('open')],
  ['the words beside it', true, () => press('words')],
  ['an answer in a dialog', true, () => press('answer')],
  ['another button', false, () => press('other')],
  ['the heading of a section', false, () => press('section')],
  ['a field, and types', false, () => userEvent.type(document.querySelector('#text')!, 'a')],
  ['another page', false, () => transition('pageThere')],
  ['another tab', false, turn],
  ['something else that is awaited', false, () => void whileUserWaits(async () => {})],
])('after a tap, and then %s, its effect comes: %s', async (_, isAwaited, turnTo) => {
  await resetTo('pageHere');
  const holder = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => holder.remove());
  const found = Promise.withResolvers<string>();
  const opened = vi.fn();
  const open = async () => opened(await whileUserWaits(() => found.promise));
  render(
    html`<button id="open" @click=${tap(open)}>Open</button>
      <p id="words">Words</p>
      <button id="other">Other</button>
      <details><summary id="section">Section</summary></details>
      <input id="text" />
      <dialog open style="position: static"><button id="answer">Yes</button></dialog>`,
    holder,
  );
  await press('open');
  await turnTo();
  found.resolve('record');
  await vi.waitFor(() => expect(holder.querySelector('[aria-busy]')).toBeNull());
  expect(opened.mock.calls).toEqual(isAwaited ? [['record']] : []);
});
