import { expect, type Page } from '@playwright/test';

/** What the device holds by key, of the keys that contain the text. */
export function stored(page: Page, part = ''): Promise<Record<string, string>> {
  return page.evaluate(async (wanted) => {
    const ended = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.addEventListener('success', () => resolve(request.result));
      });
    const database = await ended(indexedDB.open('client'));
    const values = database.transaction('values').objectStore('values');
    const [keys, texts] = await Promise.all([ended(values.getAllKeys()), ended(values.getAll())]);
    database.close();
    const all = keys.map((key, place) => [key as string, String(texts[place])] as const);
    return Object.fromEntries(all.filter(([key]) => key.includes(wanted)));
  }, part);
}

/** Waits until the device holds the text under one of the keys. */
export async function untilStored(page: Page, part: string, text: string): Promise<void> {
  await expect.poll(async () => Object.values(await stored(page, part)).join()).toContain(text);
}

/** To be called before the client reads this key. */
export function store(page: Page, key: string, text: string): Promise<void> {
  return page.evaluate(
    async (entry) => {
      const database = await new Promise<IDBDatabase>((resolve) => {
        const opening = indexedDB.open('client');
        opening.addEventListener('success', () => resolve(opening.result));
      });
      const transaction = database.transaction('values', 'readwrite');
      transaction.objectStore('values').put(entry.text, entry.key);
      await new Promise((resolve) => transaction.addEventListener('complete', resolve));
      database.close();
    },
    { key, text },
  );
}

/** Simulates a slow device: what the page stores from now on is lost when the page is closed. */
export function holdStore(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((resolve) => {
      const opening = indexedDB.open('client');
      opening.addEventListener('success', () => resolve(opening.result));
    });
    const values = database.transaction('values', 'readwrite').objectStore('values');
    const goOn = () => values.count('').addEventListener('success', goOn);
    goOn();
  });
}
