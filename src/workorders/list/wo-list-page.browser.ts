import { beforeEach, expect, test, vi } from 'vitest';
import { getSummaryTag } from '../../buildings/buildings.ts';
import { commit, setKV, type StoreOp } from '../../core/store/store.ts';
import { dateToQor } from '../../core/text/dates.ts';
import { useSmallDisk } from '../../testing/disk.ts';
import { goBackOne, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { choose } from '../../testing/screen.ts';
import { myWorkOrders, workOrders } from '../repository.ts';

const OTHER = { markup: '<h1>Menu</h1>' };
registerPages({
  pageMenu: async () => OTHER,
  pageWOList: () => import('./wo-list-page.ts'),
  pageWOEdit: async () => OTHER,
});

/** Each test has another user, since the same list isn't fetched twice within a short time. */
let userId = 0;
/** What the server says; undefined while there is no network. */
let server: () => unknown;

beforeEach(() => start());

async function start(session: object = {}): Promise<void> {
  userId += 1;
  server = () => undefined;
  await startClient({ session: { userId, ...session }, server: () => server() });
  const buildings = ['Harbor Square', 'Old Mill'].map((buildingName, index) => ({
    buildingId: index + 1,
    buildingName,
  }));
  await setKV(getSummaryTag('names'), JSON.stringify(buildings));
  await resetTo('pageMenu');
}

/** Newest first, as the server lists them; the last one is critical. */
async function store(count: number): Promise<void> {
  const data = Array.from({ length: count }, (_, index) => ({
    serviceRequestId: index + 1,
    categoryIssue: `Issue ${index + 1}`,
    buildingName: index % 2 ? 'Old Mill ' : 'Harbor Square',
    dateCreated: `2024-05-01 ${String(23 - Math.floor(index / 60)).padStart(2, '0')}:${String(59 - (index % 60)).padStart(2, '0')}:00`,
    alert: index === count - 1,
  }));
  await setKV(myWorkOrders.key, JSON.stringify({ hashcode: 'a', data }));
}

const titles = () => [...document.querySelectorAll('#woList .row-title')].map((e) => e.textContent);
const message = () => document.getElementById('woListContent')!.innerText;
const shows = (first: string) => vi.waitFor(() => expect(titles()[0]).toBe(first));

test('What is urgent or oldest is on top, wherever it stands in a long list', async () => {
  await store(120);
  await transition('pageWOList', { list: 'mine' });
  await shows('Issue 120');
  await expect.poll(titles).toHaveLength(50);
  expect(message()).toContain('Top 50 shown here');
  await choose('ddSortByDate', 'Sort by Created Date (oldest)');
  expect(titles().slice(0, 2)).toEqual(['Issue 120', 'Issue 119']);

  await goBackOne();
  await transition('pageWOList', { list: 'mine' });
  await shows('Issue 120');
  expect(titles()[1]).toBe('Issue 1');
});

test('A scheduled work order asks for nothing before its day, and lets others go first', async () => {
  await start({ isShowAcknowledge: true });
  const tomorrow = dateToQor(new Date(Date.now() + 24 * 3_600_000));
  const orders = ['Scheduled', 'New'].map((status, index) => ({
    serviceRequestId: index + 1,
    categoryIssue: status,
    dateCreated: `2024-05-0${index + 1} 08:00:00`,
    targetThresholdArray: [{ requirement: 'Acknowledge', dueDate: tomorrow }],
  }));
  await commit([
    [myWorkOrders.key, JSON.stringify({ data: orders })],
    ...orders.map((order): StoreOp => [
      workOrders.key(String(order.serviceRequestId)),
      JSON.stringify({ data: [{ ...order, status: order.categoryIssue }] }),
    ]),
  ]);
  await transition('pageWOList', { list: 'mine' });
  await shows('New');
  const badges = [...document.querySelectorAll('#woList .badges')];
  // Rows have no `innerText` until the browser has drawn them.
  expect(badges.map(({ textContent }) => textContent.trim())).toEqual([
    expect.stringMatching(/^Acknowledge in/),
    'Scheduled',
  ]);
});

test('A vendor’s employee can look at one building alone', async () => {
  await start({ vendorEmployee: 'true' });
  await store(120);
  await transition('pageWOList', { list: 'mine' });
  await shows('Issue 120');
  await choose('ddFilterBuilding', 'Harbor Square');
  await shows('Issue 1');
  expect(titles()[1]).toBe('Issue 3');
});

test('Where a filter leaves nothing, a tap leads to what there is without it', async () => {
  await start({ vendorEmployee: 'true' });
  await store(1);
  await transition('pageWOList', { list: 'mine' });
  await shows('Issue 1');
  await choose('ddFilterBuilding', 'Old Mill');
  await vi.waitFor(() => expect(message()).toContain('1 without these filters'));
  document.querySelector<HTMLElement>('.message button')!.click();
  await shows('Issue 1');
  expect(document.querySelector<HTMLSelectElement>('#ddFilterBuilding')!.value).toBe('0');
});

test('No work, and a list that was never loaded, look different', async () => {
  await transition('pageWOList', { list: 'mine' });
  await vi.waitFor(() => expect(message()).toContain('Not on this device yet'));
  await store(0);
  await vi.waitFor(() => expect(message()).toContain('None Found'));
});

test('A list that finds no room on the device doesn’t seem to load for ever', async () => {
  await useSmallDisk(300_000);
  await start();
  await transition('pageWOList', { list: 'mine' });
  await vi.waitFor(() => expect(message()).toContain('Not on this device yet'));
  await goBackOne();
  const data = [{ serviceRequestId: 1, categoryIssue: 'x'.repeat(1_000_000) }];
  server = () => ({ success: true, data });
  await transition('pageWOList', { list: 'mine' });
  await vi.waitFor(() => expect(message()).toContain('no room left'));
});
