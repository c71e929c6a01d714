import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { useSmallDisk } from '../../testing/disk.ts';
import { TABLES } from './database.ts';
import { commit, getKV, setKV } from './store.ts';
import { readTogether, Stored } from './stored.ts';

const start = () => provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
beforeEach(start);

const decode = vi.fn((json: unknown) => (Array.isArray(json) ? (json as string[]) : undefined));
const numbers = () => new Stored<readonly string[]>('numbers', decode, []);

/** The store as another window has it: a module of its own, which hears of this one only by message. */
const otherTab = async () => {
  const address = './store.ts?tab';
  return (await import(/* @vite-ignore */ address)) as typeof import('./store.ts');
};

test.each([
  ['nothing', undefined, []],
  ['a value', '["1"]', ['1']],
  ['a text that is no JSON', '["1"', []],
  ['the empty text', '', []],
  ['a value of another shape', '{"a":1}', []],
])('%s is read as what it means', async (_, text, expected) => {
  if (text !== undefined) await setKV('numbers', text);
  expect(await numbers().read()).toEqual(expected);
});

test('a value is decoded once, whoever reads it and however it is changed', async () => {
  await setKV('numbers', '["1"]');
  decode.mockClear();
  const stored = numbers();
  const [first, second] = await Promise.all([stored.read(), stored.read()]);
  expect(second).toBe(first);
  expect(await stored.update((list) => [...list, '2'])).toEqual(['1', '2']);
  expect(await stored.read()).toEqual(['1', '2']);
  expect(decode).toHaveBeenCalledOnce();
  expect(await getKV('numbers')).toBe('["1","2"]');
});

test('changes made at once by two windows all count, and both see them', async () => {
  const stored = numbers();
  const other = await otherTab();
  await stored.read();
  await Promise.all(
    Array.from('abcdef', (letter, index) =>
      index % 2
        ? stored.update((list) => [...list, letter])
        : other.update('numbers', (text = '[]') =>
            JSON.stringify([...(JSON.parse(text) as string[]), letter]),
          ),
    ),
  );
  await vi.waitFor(async () => expect((await stored.read()).join('')).toBe('abcdef'));
});

test('what is written together is read together, though one of them is in memory', async () => {
  const sent = numbers();
  const since = new Stored<readonly string[]>('since', decode, []);
  await commit([
    ['numbers', '[]'],
    ['since', '["new"]'],
  ]);
  await sent.read();
  const writing = commit([
    ['numbers', '["new"]'],
    ['since', '[]'],
  ]);
  expect((await readTogether(sent, since)).flat()).toEqual(['new']);
  await writing;
});

test('a value that could not be kept is not shown as if it were', async () => {
  await useSmallDisk(300_000);
  start();
  const stored = numbers();
  await stored.write(['kept']);
  await expect(stored.write(['x'.repeat(1_000_000)])).rejects.toHaveProperty('reason', 'full');
  expect(await stored.read()).toEqual(['kept']);
});

test('each user has a value of their own', async () => {
  let user = 'ann';
  const stored = new Stored(() => `numbers${user}`, decode, []);
  await stored.write(['of ann']);
  user = 'bob';
  expect(await stored.read()).toEqual([]);
  user = 'ann';
  expect(await stored.read()).toEqual(['of ann']);
});

test('a value is removed by writing undefined, or by a change that answers it', async () => {
  const stored = new Stored<readonly string[] | undefined>('numbers', decode, undefined);
  for (const remove of [() => stored.write(undefined), () => stored.update(() => undefined)]) {
    await stored.write(['1']);
    await remove();
    expect(await stored.read()).toBeUndefined();
    expect(await getKV('numbers', 'nothing')).toBe('nothing');
  }
});

test('a change can be one operation of a larger transaction', async () => {
  const stored = numbers();
  await stored.write(['1']);
  await commit([
    ['other', 'text'],
    stored.updateOp((list) => [...list, '2']),
    stored.updateOp((list) => [...list, '3']),
  ]);
  expect(await stored.read()).toEqual(['1', '2', '3']);
});
