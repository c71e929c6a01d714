import { beforeEach, expect, test } from 'vitest';
import type { Services } from '../../services.ts';
import { webServices } from '../services.ts';

let name: string;
const start = (): Services => webServices({ database: name, tables: {} });
beforeEach(() => {
  name = crypto.randomUUID();
});

test('a sealed text is read after a restart, and no two seals are alike', async () => {
  const first = await start().vault.seal('pässword');
  const second = await start().vault.seal('pässword');
  expect(await start().vault.unseal(first)).toBe('pässword');
  expect(new Uint8Array(first.data)).not.toEqual(new Uint8Array(second.data));
});

test('windows that start at once for the first time share one key', async () => {
  const windows = [start(), start(), start()];
  const sealed = await Promise.all(windows.map(({ vault }) => vault.seal('text')));
  expect(await Promise.all(sealed.map((text) => start().vault.unseal(text)))).toEqual([
    'text',
    'text',
    'text',
  ]);
});

test('a secret whose key is lost counts as absent', async () => {
  await start().vault.setSecret('password', 'demo');
  const { storage } = webServices({ database: name, tables: { device: {} } });
  await storage.transact(['device'], 'readwrite', (transaction) =>
    transaction.objectStore('device').clear!(),
  );
  expect(await start().vault.getSecret('password')).toBe('');
});

test('a changed text is refused', async () => {
  const { vault } = start();
  const sealed = await vault.seal('text');
  new Uint8Array(sealed.data)[0]! ^= 1;
  expect(await vault.unseal(sealed)).toBeUndefined();
});

test('after the database was cleared, new seals belong to the new key', async () => {
  const { vault } = start();
  await vault.seal('text');
  await new Promise((resolve) => {
    indexedDB.deleteDatabase(name).addEventListener('success', resolve);
  });
  const sealed = await vault.seal('text');
  expect(await start().vault.unseal(sealed)).toBe('text');
});

test('secrets are kept by name until they are emptied', async () => {
  await start().vault.setSecret('password', 'demo');
  expect(await start().vault.getSecret('password')).toBe('demo');
  expect(await start().vault.getSecret('other')).toBe('');
  await start().vault.setSecret('password', '');
  expect(await start().vault.getSecret('password')).toBe('');
});
