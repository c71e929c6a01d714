import { beforeEach, expect, test, vi } from 'vitest';
import { commit, getKV } from '../core/store/store.ts';
import { device, provide } from '../device/bridge.ts';
import type { DataStorage } from '../device/services.ts';
import { useSmallDisk } from '../testing/disk.ts';
import { startClient } from '../testing/client.ts';
import { draft, hasUnsavedInput, restoreDrafts, storeKeyOf } from './drafts.ts';

let visit: AbortController;

beforeEach(async () => {
  await startClient();
  visit = new AbortController();
  return () => visit.abort();
});

const saved = { comment: '', tenantSees: false };
const openDraft = () => draft('wo_17_comment', saved, visit.signal);

/** Leaves the page and comes back. */
async function comeBack() {
  visit.abort();
  visit = new AbortController();
  return openDraft();
}

test('What was typed is there again after the page was left, until it is discarded', async () => {
  const first = await openDraft();
  first.change({ comment: 'Valve replaced' });
  expect(hasUnsavedInput()).toBe(true);

  const second = await comeBack();
  expect(second.value).toEqual({ comment: 'Valve replaced', tenantSees: false });
  await second.discard();
  expect(second.value).toEqual(saved);
  expect(hasUnsavedInput()).toBe(false);
  expect((await comeBack()).isUnsaved).toBe(false);
});

test('What was typed is stored at once when the tab is hidden, before the page may be gone', async () => {
  const typed = await openDraft();
  typed.change({ comment: 'Half' });
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(async () => expect(await getKV(typed.storeKey)).toContain('Half'));
});

test('What was typed, stored and deleted again doesn’t come back', async () => {
  const typed = await openDraft();
  typed.change({ comment: 'Half' });
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(async () => expect(await getKV(typed.storeKey)).toContain('Half'));
  typed.change({ comment: '' });
  expect((await comeBack()).isUnsaved).toBe(false);
});

test('A page that is gone before its last words are stored leaves them to the next one', async () => {
  const database = crypto.randomUUID();
  await startClient({ database });
  const typed = await openDraft();
  const forEver = () => new Promise(() => {});
  provide({ storage: { transact: forEver } as unknown as DataStorage });
  typed.change({ comment: 'Half' });
  visit.abort();
  dispatchEvent(new Event('pagehide'));

  await startClient({ database });
  await restoreDrafts();
  expect(await getKV(storeKeyOf('wo_17_comment'))).toContain('Half');
  expect(device.notes.read()).toEqual([]);
});

test('On a full disk a draft outlives at least a way back', async () => {
  await useSmallDisk(200_000);
  await startClient();
  const comment = 'Valve replaced. '.repeat(50_000);
  (await openDraft()).change({ comment });
  const later = await comeBack();
  expect(later.value.comment).toBe(comment);
  await later.discard();
  expect((await comeBack()).isUnsaved).toBe(false);
});

test('A field typed back to its saved value is no draft, and untouched fields follow the record', async () => {
  const typed = await openDraft();
  typed.change({ comment: 'x', tenantSees: true });
  typed.change({ comment: '' });
  visit.abort();
  visit = new AbortController();
  const later = await draft(
    'wo_17_comment',
    { ...saved, comment: 'From the\r\nserver' },
    visit.signal,
  );
  expect(later.value).toEqual({ comment: 'From the\r\nserver', tenantSees: true });
  // Fields have other line breaks than the server.
  later.change({ tenantSees: false, comment: 'From the\nserver' });
  expect(later.isUnsaved).toBe(false);
});

test('What is kept together with other data is not replaced by what was typed before', async () => {
  const typed = await openDraft();
  typed.change({ comment: 'Valve replaced' });
  const keeping = typed.keepWith([], { tenantSees: true });
  document.dispatchEvent(new Event('visibilitychange'));
  await keeping;
  const stored = JSON.parse(await getKV(typed.storeKey)) as unknown;
  expect(stored).toEqual({ comment: 'Valve replaced', tenantSees: true });
  // Nor is it stored once more: it may have been saved elsewhere by then.
  await commit([typed.removal]);
  document.dispatchEvent(new Event('visibilitychange'));
  expect(await getKV(typed.storeKey)).toBe('');
  // Saved before its last word is stored, it goes all the same.
  typed.change({ comment: 'Valve replaced.' });
  await typed.save(typed.value, (removal) => commit([removal]));
  expect(await getKV(typed.storeKey)).toBe('');
});

test('The transaction that saves the record takes the draft with it', async () => {
  const typed = await openDraft();
  typed.change({ comment: 'Sent' });
  document.dispatchEvent(new Event('visibilitychange'));
  await commit([['record', 'Sent'], typed.removal]);
  expect([await getKV('record'), await getKV(typed.storeKey)]).toEqual(['Sent', '']);
});

test('What another window has begun under the same key stays when this one saves its own', async () => {
  const begin = (id: string) => draft('newWO', { id, details: '' }, visit.signal, ['id']);
  const [mine, theirs] = [await begin('1'), await begin('2')];
  for (const typed of [mine, theirs]) {
    typed.change({ details: 'Leak' });
    document.dispatchEvent(new Event('visibilitychange'));
  }
  await vi.waitFor(async () => expect(await getKV(mine.storeKey)).toContain('"2"'));
  await mine.save(mine.value, (removal) => commit([removal]));
  expect(await getKV(mine.storeKey)).toContain('"2"');
  await theirs.discard();
  expect(await getKV(mine.storeKey)).toBe('');
});

test('What another window has typed about the same record stays when this one saves its own', async () => {
  const { said } = await startClient();
  const typed = await openDraft();
  const key = typed.storeKey;
  const save = () => typed.save(typed.value, (removal) => commit([removal]));
  typed.change({ comment: 'Ours' });
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(async () => expect(await getKV(key)).toContain('Ours'));
  await commit([[key, JSON.stringify({ comment: 'Theirs' })]]);
  expect(await save()).toBe(true);
  expect([typed.value, await getKV(key)]).toEqual([saved, expect.stringContaining('Theirs')]);
  // Nor does it take a word that was typed here and deleted again with it.
  typed.change({ comment: 'O' });
  typed.change({ comment: '' });
  visit.abort();
  expect((await comeBack()).value.comment).toBe('Theirs');
  expect(said).toEqual([]);
});

test('What another window has saved is saved once more only if the user wants that', async () => {
  let button = 1;
  const { said } = await startClient({ press: () => button });
  const typed = await openDraft();
  const saved: string[] = [];
  const save = () =>
    typed.save(typed.value, async (removal) => {
      await commit([removal]);
      saved.push(typed.value.comment);
    });
  typed.change({ comment: 'Sent' });
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(async () => expect(await getKV(typed.storeKey)).toContain('Sent'));
  // The other window saves it.
  await commit([typed.removal]);
  expect(await save()).toBe(false);
  expect([saved, said.length, typed.value.comment]).toEqual([[], 1, 'Sent']);
  button = 2;
  expect(await save()).toBe(true);
  expect([saved, typed.isUnsaved]).toEqual([['Sent'], false]);
  typed.change({ comment: 'Next' });
  expect(await save()).toBe(true);
  expect(said).toHaveLength(2);
});

test('A record that is open twice has one draft in this window', async () => {
  const { said } = await startClient();
  const [below, above] = [await openDraft(), await openDraft()];
  below.change({ comment: 'Valve' });
  above.change({ comment: `${above.value.comment} replaced` });
  expect(below.value.comment).toBe('Valve replaced');
  document.dispatchEvent(new Event('visibilitychange'));
  const save = (typed: typeof below) => typed.save(typed.value, (removal) => commit([removal]));
  await save(above);
  expect(below.isUnsaved).toBe(false);
  below.change({ comment: 'Next' });
  await save(below);
  expect(said).toEqual([]);
});

test('A draft follows what another window keeps or ends, but for what was typed here since', async () => {
  const typed = await openDraft();
  const keepAll = async () => {
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.waitFor(async () => expect(await getKV(typed.storeKey)).toContain('Ours'));
  };
  typed.change({ comment: 'Ours' });
  await keepAll();
  await commit([[typed.storeKey, JSON.stringify({ comment: 'Theirs' })]]);
  typed.change({ tenantSees: true });
  await typed.renew();
  expect(typed.value).toEqual({ comment: 'Theirs', tenantSees: true });

  typed.change({ comment: 'Ours' });
  await keepAll();
  await commit([typed.removal]);
  await typed.renew();
  expect(typed.value).toEqual(saved);
});

test('What a draft has begun with stays as it was at the first word, and is no input by itself', async () => {
  const begin = (at: number) => draft('newInc', { floor: '', at }, visit.signal, ['at']);
  const first = await begin(1);
  first.change({ floor: '3' });
  visit.abort();
  visit = new AbortController();
  const later = await begin(2);
  expect(later.value).toEqual({ floor: '3', at: 1 });
  later.change({ floor: '' });
  expect(later.isUnsaved).toBe(false);
});
