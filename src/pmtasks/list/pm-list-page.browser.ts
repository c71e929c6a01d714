import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getSummaryTag } from '../../buildings/buildings.ts';
import { setOnline } from '../../core/requests/online.ts';
import { getCalls, makeCall } from '../../core/queue/queue.ts';
import { commit } from '../../core/store/store.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { moduleLink } from '../../records/module-links.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press } from '../../testing/screen.ts';
import { registerPMTasks } from '../register.ts';

const ME = 70;
const TASKS = [
  { serviceRequestId: 1, taskName: 'Boiler', buildingId: 40, dueDate: '2030-01-02 08:00:00' },
  { serviceRequestId: 2, taskName: 'Filters', buildingId: 41, dueDate: '2030-01-01' },
  { serviceRequestId: 3, taskName: 'Doors', buildingId: 41, dueDate: '' },
].map((task) => ({ ...task, status: 'Open', assignedToId: ME }));

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerPMTasks();

let online: boolean;
let said: readonly string[];

beforeEach(async () => {
  await resetTo('pageMenu');
  online = true;
  ({ said } = await startClient({
    session: { partyId: ME, showPM: true },
    server({ id_site: site = '0', utoken }) {
      if (!online || utoken) return undefined;
      const data = TASKS.filter(({ buildingId }) => site === '0' || buildingId === Number(site));
      return { data, timestamp: 1700 };
    },
  }));
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  const buildings = ['Harbor', 'Mill'].map((buildingName, index) => ({
    buildingId: 40 + index,
    buildingName,
    assignees: [{ id: 9, name: 'Ann' }],
  }));
  await commit([[getSummaryTag('names'), JSON.stringify(buildings)]]);
});

const shown = () =>
  Array.from(document.querySelectorAll('#pmList .row'), (row) =>
    (row as HTMLElement).innerText.split(/\s+/).join(' ').trim(),
  );
const shows = (...rows: string[]) => vi.waitFor(() => expect(shown()).toEqual(rows));
const [BOILER, FILTERS, DOORS] = [
  'Boiler Due 01/02/2030 08:00 AM',
  'Filters Due 01/01/2030',
  'Doors',
];

test('who has looked for some of their tasks finds them all once the network is gone', async () => {
  await transition('pagePMList', { list: 'mine' });
  await shows(FILTERS, BOILER, DOORS);
  enter('pmList_BOFILTER_buildingId', '1');
  await shows(BOILER);
  online = false;
  setOnline(false);
  await shows(FILTERS, BOILER, DOORS);
  expect(find('pmList_BOFILTER_buildingId')).toBeNull();
  await press('pm-sorting-container-right');
  await shows(BOILER, FILTERS, DOORS);
  online = true;
  setOnline(true);
  await shows(BOILER);
  expect(find('pmList_BOFILTER_buildingId')!.value).toBe('1');

  await goBackOne();
  await commit([
    [getSummaryTag('names'), JSON.stringify([{ buildingId: 41 }, { buildingId: 42 }])],
  ]);
  await transition('pagePMList', { list: 'mine' });
  await shows(BOILER, FILTERS, DOORS);
});

test('who has one building is asked for none, and finds its tasks', async () => {
  await commit([[getSummaryTag('names'), JSON.stringify([{ buildingId: 41 }])]]);
  await transition('pagePMList', { list: 'assignee' });
  await shows(FILTERS, DOORS);
  expect(find('pmList_BOFILTER_buildingId')).toBeNull();
});

test('a choice that the server can’t follow is told and taken back', async () => {
  await transition('pagePMList', { list: 'critical' });
  await shows(BOILER, FILTERS, DOORS);
  online = false;
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  enter('pmList_BOFILTER_buildingId', '1');
  await vi.waitFor(() => expect(said).toEqual(['This function requires a network connection.']));
  expect(shown()).toHaveLength(3);
});

test('what was looked up says that it is old, offline and while changes wait', async () => {
  const age = () => document.querySelector('.list-age')?.textContent.trim().split('.')[0];
  await transition('pagePMList', { list: 'critical' });
  await shows(BOILER, FILTERS, DOORS);
  expect(age()).toBeUndefined();
  online = false;
  setOnline(false);
  await vi.waitFor(() => expect(age()).toBe('No network'));
  expect(shown()).toHaveLength(3);
  // The server is there again, but accepts no change.
  await makeCall(changeReq({}, { module_name: 'pms' }));
  online = true;
  setOnline(true);
  await vi.waitFor(() => expect(age()).toBe('Changes wait to be sent'));
});

test('another record’s task is chosen from a building’s, on its own screen', async () => {
  const picked = moduleLink('pickTask')!('40');
  await shows(BOILER);
  enter('pmList_BOFILTER_buildingId', '2');
  await shows(FILTERS, DOORS);
  await press('pmli_0');
  await vi.waitFor(() => expect(find('btnLinkTaskPM')!.checkVisibility()).toBe(true));
  await press('btnLinkTaskPM');
  expect(await picked).toEqual({ id: '2', name: 'Filters' });
  expect(currentPage()).toBe('pageMenu');

  const left = moduleLink('pickTask')!('');
  await shows(BOILER, FILTERS, DOORS);
  await vi.waitFor(() => expect(currentPage()).toBe('pagePMList'));
  await goBackOne();
  expect(await left).toBeUndefined();
});

test('a machine gets a task besides what is planned', async () => {
  const equipment = { id: 'VANTROEQID1', buildingId: '40' };
  await transition('pagePMList', { list: 'equipment', equipment });
  await vi.waitFor(() => expect(find('btnAddTaskEQ2')).not.toBeNull());
  await press('btnAddTaskEQ2');
  enter('txtNameEQ2', 'Noise at night');
  await press('btnAddTaskEQ2');
  expect(said).toEqual(['You must enter a name', 'You must select an assignee']);
  expect(await getCalls()).toEqual([]);
});
