import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { row } from '../../kit/views/rows.ts';
import { startClient } from '../../testing/client.ts';
import { showList, type Renew } from './list.ts';

/** A list of words. */
const LIST = {
  id: 'list',
  noun: 'rows',
  renew: async () => {},
  arrange: (rows: readonly string[]) => rows,
  idOf: (row: string) => row,
  row: (title: string) => row({ title }),
};

test('of two choices in a row the last one holds, however long the first takes', async () => {
  await startClient();
  const { promise: late, resolve: arrive } = Promise.withResolvers<string[]>();
  const answers = [Promise.resolve(['all']), late, Promise.resolve(['second'])];
  let choose = async () => {};
  const holder = document.createElement('div');
  const signal = new AbortController().signal;
  const list = {
    ...LIST,
    rows: { keys: [], read: () => answers.shift()! },
    controls: (_: () => void, renew: () => Promise<void>) => void (choose = renew),
  };
  await showList(list, holder, () => {}, signal);
  const first = choose();
  await choose();
  arrive(['first']);
  await first;
  expect(holder.querySelector('#list')!.textContent.trim()).toBe('second');
});

test('a choice that takes a while leaves no rows of the last one, but for one that can’t be had', async () => {
  await startClient();
  let choose: Renew = async () => {};
  const answers = [['all'], ['chosen']];
  const holder = document.createElement('div');
  const list = {
    ...LIST,
    rows: { keys: [], read: async () => answers.shift()! },
    controls: (_: () => void, renew: Renew) => void (choose = renew),
  };
  await showList(list, holder, () => {}, new AbortController().signal);
  const shown = () => holder.textContent.trim();
  for (const [canBeHad, rows] of [
    [false, 'all'],
    [true, 'chosen'],
  ] as const) {
    const chosen = Promise.withResolvers<boolean>();
    const choosing = choose(chosen.promise);
    await vi.waitFor(() => expect(shown()).toBe('Loading rows'));
    chosen.resolve(canBeHad);
    await choosing;
    expect(shown()).toBe(rows);
  }
});

test('a list that was just fetched for the first time counts as loading until its rows are read', async () => {
  await startClient();
  const rows = Promise.withResolvers<string[]>();
  const read = vi.fn(() => rows.promise as Promise<string[] | undefined>);
  read.mockResolvedValueOnce(undefined);
  const holder = document.createElement('div');
  const list = {
    ...LIST,
    rows: { keys: [], read },
  };
  const showing = showList(list, holder, () => {}, new AbortController().signal);
  await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(2));
  expect(holder.textContent.trim()).toBe('Loading rows');
  rows.resolve(['Lamp']);
  await showing;
  expect(holder.textContent.trim()).toBe('Lamp');
});

test('who uses the keyboard goes on at the first new row, and wherever it moves to', async () => {
  await startClient();
  let order = ['Lamp', 'Leak', 'Lift', 'Lock'];
  let redraw = () => {};
  const holder = document.body.appendChild(document.createElement('div'));
  const list = {
    ...LIST,
    rows: { keys: [], read: async () => order },
    controls: (now: () => void) => void (redraw = now),
    arrange: () => order,
    canGrow: () => true,
    step: 2,
    hint: () => ({ action: { label: 'Remove Filters', run: () => {} } }),
    further: () =>
      order.length > 0
        ? undefined
        : { label: 'See Others', run: () => (order = ['Lobby', 'Lock']) },
    row: (title: string) => row({ title, open: () => {} }),
  };
  const arrange = (...rows: string[]) => {
    order = rows;
    redraw();
  };
  const signal = new AbortController().signal;
  await showList(list, holder, () => {}, signal);
  const focused = () => document.activeElement!.textContent.trim();
  await userEvent.click(page.getByRole('button', { name: 'See More' }));
  expect(focused()).toBe('Lift');
  arrange('Lift', 'Lamp');
  expect(focused()).toBe('Lift');
  arrange('Lamp', 'Lift');
  expect(focused()).toBe('Lift');
  // Once the row is gone, the focus is at the one in its place.
  arrange('Lamp', 'Lock');
  expect(focused()).toBe('Lock');
  arrange('Leak');
  expect(focused()).toBe('Leak');
  arrange();
  await userEvent.click(page.getByRole('button', { name: 'See Others' }));
  expect(focused()).toBe('Lobby');
  holder.remove();
});

test('who sorts sees the first rows again, and keeps all that they have asked for while more arrive', async () => {
  await startClient();
  let [sort, arrive] = [() => {}, () => {}];
  const holder = document.createElement('div');
  const list = {
    ...LIST,
    rows: { keys: [], read: async () => ['Lamp', 'Leak', 'Lift', 'Lock', 'Lost'] },
    controls: (redraw: () => void) => void (sort = redraw),
    redrawOn: (redraw: () => void) => void (arrive = redraw),
    canGrow: () => true,
    step: 2,
  };
  await showList(list, holder, () => {}, new AbortController().signal);
  holder.querySelector<HTMLElement>('#list + button')!.click();
  const count = () => holder.querySelectorAll('#list .row').length;
  arrive();
  expect(count()).toBe(4);
  sort();
  expect(count()).toBe(2);
});

test('who comes back finds as many rows as they had', async () => {
  await startClient();
  const holder = document.createElement('div');
  const list = {
    ...LIST,
    rows: { keys: [], read: async () => ['Lamp', 'Leak', 'Lift', 'Lock', 'Lost'] },
    canGrow: () => true,
    step: 2,
  };
  const visit = new AbortController();
  await showList(list, holder, () => {}, visit.signal);
  holder.querySelector<HTMLElement>('#list + button')!.click();
  visit.abort();
  await showList(list, holder, () => {}, new AbortController().signal);
  expect(holder.querySelectorAll('#list .row')).toHaveLength(4);
});
