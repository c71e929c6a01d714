import { afterEach, expect, test, vi } from 'vitest';
import { setMode } from '../core/modes.ts';
import { logRequest, readRequestLog } from '../core/requests/request-log.ts';
import { transact } from '../core/store/database.ts';
import { setKV } from '../core/store/store.ts';
import { registerPages, resetTo, transition } from '../kit/pages.ts';
import { startClient } from '../testing/client.ts';
import { field, find } from '../testing/screen.ts';

registerPages({
  pageSettings: () => import('./settings/settings-page.ts'),
  pageActivities: () => import('./logs/activities-page.ts'),
  pageBckgActions: () => import('./logs/bckg-actions-page.ts'),
});

afterEach(() => setMode('chkDebugging', false));

/** Does the work, and leaves the page before anything is stored. */
async function leaveDuring(work: () => void): Promise<void> {
  let hasLeft = false;
  const held = transact(['values', 'requests'], 'readwrite', async (transaction) => {
    while (!hasLeft) await transaction.objectStore('values').count();
  });
  work();
  await transition('pageActivities');
  hasLeft = true;
  await held;
}

test('who leaves the settings at once finds what they have chosen, and hears of no error', async () => {
  const { said } = await startClient();
  await resetTo('pageSettings');
  const [download, photos] = [
    await field<HTMLSelectElement>('ddPhotoDownload'),
    find<HTMLInputElement>('chkHighRes')!,
  ];
  await setKV('chkHighRes', 'true');
  await leaveDuring(() => {
    download.selectedIndex = 1;
    download.dispatchEvent(new Event('change', { bubbles: true }));
  });
  await vi.waitFor(() => expect(photos.checked).toBe(true));

  await resetTo('pageSettings');
  const queue = find('btnQueueList')!;
  await leaveDuring(() => find('chkDebugging')!.click());
  await vi.waitFor(() => expect(queue.hidden).toBe(false));
  expect(said).toEqual([]);
});

test('who leaves the log at once has cleared it, and hears of no error', async () => {
  const { said } = await startClient();
  setMode('chkDebugging', true);
  logRequest({ method: 'GET', url: 'https://server.example/' })({ status: 200 });
  await vi.waitFor(async () => expect(await readRequestLog()).toHaveLength(1));
  await resetTo('pageBckgActions');
  const list = find('baList')!;
  await vi.waitFor(() => expect(list.querySelector('.row')).not.toBeNull());
  await leaveDuring(() => find('btnClearCache')!.click());
  await vi.waitFor(() => expect(list.querySelector('.row')).toBeNull());
  expect(said).toEqual([]);
});
