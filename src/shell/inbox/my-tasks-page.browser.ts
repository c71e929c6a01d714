import { beforeAll, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { updatePMO } from '../../core/session/session.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { dateToQor } from '../../core/text/dates.ts';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { registerModule } from '../../records/modules.ts';
import { myTasks } from '../../records/my-tasks.ts';
import { startClient } from '../../testing/client.ts';
import { aModule } from '../../testing/module.ts';

const TODAY = dateToQor(new Date());
const TASKS = [
  { serviceRequestId: 1, objectType: 'Work Order', dateCreated: '2020-02-03 09:00:00' },
  { serviceRequestId: 2, objectType: 'Work Order', dateCreated: TODAY, taskDescription: 'Leak' },
  { serviceRequestId: 'VANTROIDENTPM3', objectType: 'PM', dateCreated: TODAY },
  { serviceRequestId: 4, objectType: 'Inspection', dateCreated: TODAY },
];

const shown = () =>
  [...document.querySelectorAll('#myTasksList h2, #myTasksList .row-title')].map(
    ({ textContent }) => textContent.trim(),
  );

beforeAll(() => {
  registerPages({ pageMyTasks: () => import('./my-tasks-page.ts') });
  registerModule(aModule('workorders'));
  registerModule(aModule('pms', { allowed: ({ showPM }) => showPM }));
});

test('tasks stand by day, and the kinds that the user looks at are remembered', async () => {
  await startClient({ session: { showPM: true } });
  await setKV(myTasks.keys[0]!, JSON.stringify({ data: TASKS }));
  await resetTo('pageMyTasks');
  const all = ['TODAY (2)', '2 - Leak', 'New PM', '02/03/2020 (1)', '1'];
  await vi.waitFor(() => expect(shown().toSorted()).toEqual(all.toSorted()));
  expect(shown()[0]).toBe('TODAY (2)');
  expect(shown().slice(-2)).toEqual(['02/03/2020 (1)', '1']);

  await page.getByRole('checkbox', { name: 'Work Orders' }).click();
  await vi.waitFor(() => expect(shown()).toEqual(['TODAY (1)', 'New PM']));
  // The filter is stored a moment after the list is drawn.
  await vi.waitFor(async () => expect(await getKV('myTasksFilterState7')).toContain('false'));
  await resetTo('pageMyTasks');
  await vi.waitFor(() => expect(shown()).toEqual(['TODAY (1)', 'New PM']));

  // With one kind left there are no filters, so an old choice must hide nothing.
  await updatePMO({ showPM: false });
  await resetTo('pageMyTasks');
  await vi.waitFor(() => expect(shown()).toEqual(['TODAY (1)', '2 - Leak', '02/03/2020 (1)', '1']));
  expect(page.getByRole('checkbox').elements()).toEqual([]);
});
