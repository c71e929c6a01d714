import { beforeEach, expect, test } from 'vitest';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { getChangeCodes } from './change-codes.ts';
import { TABLES } from './database.ts';
import {
  commit,
  delKV,
  getKV,
  getKVs,
  onChanged,
  remove,
  setKV,
  update,
  type StoreOps,
} from './store.ts';

beforeEach(() => provide(webServices({ database: crypto.randomUUID(), tables: TABLES })));

test.each([
  ['a text', 'abc', 'abc'],
  ['the empty text', '', ''],
  ['a number', 12, '12'],
  ['a truth value', false, 'false'],
])('%s is stored as text', async (_, value, text) => {
  await setKV('key', value);
  expect(await getKV('key', 'default')).toBe(text);
});

test('a key that holds nothing answers the default', async () => {
  expect(await getKV('key')).toBe('');
  await setKV('key', 'text');
  await delKV('key');
  expect(await getKV('key', 'default')).toBe('default');
});

test('changes made at once all count, in their order', async () => {
  await Promise.all(
    Array.from('abcdef', (letter) => update('key', (stored = '') => stored + letter)),
  );
  expect(await getKV('key')).toBe('abcdef');
});

test('many keys are kept together or not at all, each change seeing the ones before it', async () => {
  await commit([
    ['a', '1'],
    ['a', (stored) => `${stored}2`],
    ['b', () => '3'],
  ]);
  expect(await getKVs(['a', 'b', 'c'])).toEqual(['12', '3', undefined]);

  const failing = commit([
    ['a', 'lost'],
    [
      'b',
      () => {
        throw new Error('no');
      },
    ],
  ]);
  await expect(failing).rejects.toThrow('no');
  expect(await getKVs(['a', 'b'])).toEqual(['12', '3']);
});

test.each<[string, StoreOps, string | undefined]>([
  [
    'stays while the value does',
    [
      ['a', 'text'],
      ['a', (text) => text],
    ],
    '1',
  ],
  ['is replaced by that of a newer value', [['a', 'newer', '2']], '2'],
  ['is replaced by a newer one of the same value', [['a', 'text', '2']], '2'],
  ['goes with a change', [['a', (text) => `${text}!`]], undefined],
  [
    'goes with a change that is made right after it came',
    [
      ['a', 'newer', '2'],
      ['a', 'mine'],
    ],
    undefined,
  ],
  ['goes with its value', remove(['a']), undefined],
  ['is none when the server gives none', [['a', 'newer', '']], undefined],
])('the change code of a value %s', async (_, ops, code) => {
  await commit([
    ['a', 'text', '1'],
    ['b', 'text', '3'],
  ]);
  await commit(ops);
  expect(await getChangeCodes(['a', 'b'])).toEqual([code, '3']);
});

test('only what has really changed is announced', async () => {
  const heard: string[] = [];
  const ending = new AbortController();
  onChanged((keys) => heard.push(...keys), ending.signal);
  await setKV('a', 'text');
  await setKV('a', 'text');
  await update('a', (stored) => stored);
  await delKV('b');
  ending.abort();
  await setKV('a', 'other');
  expect(heard).toEqual(['a']);
});
