import { html } from 'lit-html';
import { expect, test } from 'vitest';
import { startClient } from '../../testing/client.ts';
import { showList } from './list.ts';

test('of two choices in a row the last one holds, however long the first takes', async () => {
  await startClient();
  const { promise: late, resolve: arrive } = Promise.withResolvers<string[]>();
  const answers = [Promise.resolve(['all']), late, Promise.resolve(['second'])];
  let choose = async () => {};
  const holder = document.createElement('div');
  const signal = new AbortController().signal;
  const list = {
    id: 'list',
    noun: 'rows',
    rows: { keys: [], read: () => answers.shift()! },
    renew: async () => {},
    controls: (_: () => void, renew: () => Promise<void>) => void (choose = renew),
    arrange: (rows: readonly string[]) => rows,
    idOf: (row: string) => row,
    row: (row: string) => html`<li>${row}</li>`,
  };
  await showList(list, holder, () => {}, signal);
  const first = choose();
  await choose();
  arrive(['first']);
  await first;
  expect(holder.querySelector('#list')!.textContent.trim()).toBe('second');
});
