import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getBuildingTag } from '../../buildings/buildings.ts';
import { getCalls } from '../../core/queue/queue.ts';
import { getPMO } from '../../core/session/session.ts';
import { commit, setKV } from '../../core/store/store.ts';
import { currentPage, registerPages, resetTo } from '../../kit/pages.ts';
import { myTasks } from '../../records/my-tasks.ts';
import { moduleLink } from '../../records/module-links.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press, shows } from '../../testing/screen.ts';
import { registerPMTasks } from '../register.ts';
import { myPMTasks, pmTasks } from '../repository.ts';

const ME = 7501;

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerPMTasks();

let said: readonly string[];
let created: Promise<{ readonly serviceRequestId: string } | undefined>;
let kept: string;

const BUILDING = {
  buildingId: 40,
  assignees: [
    { id: 0, name: '-- Unassigned --' },
    { id: 9, name: 'Ann' },
    { id: ME, name: 'Marcus' },
  ],
};

beforeEach(async () => {
  ({ said } = await startClient({ session: { partyId: ME, showPM: true }, press: () => 2 }));
  await resetTo('pageMenu');
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  await commit([
    [myPMTasks.key, '{"data":[]}'],
    [`myTasks${getPMO().id}`, '{"data":[]}'],
  ]);
});

async function open(...buildings: readonly object[]): Promise<void> {
  await commit([[getBuildingTag('40'), JSON.stringify({ data: buildings })]]);
  created = moduleLink('newTask')!(
    {
      opener: {
        serviceRequestId: '17',
        externalMapping: '',
        fcode: '',
        buildingId: '40',
        buildingName: 'Tower',
      },
      answerId: '55',
      scheduledIssueId: '',
      name: 'Inspection Failure Response',
      notes: 'Belt is torn',
    },
    ({ serviceRequestId }) => [['link', (kept = serviceRequestId)]],
  );
  await vi.waitFor(() => expect(find('txtNameAddUnscheduledTask')).not.toBeNull());
}

test.each([
  ['has nobody to give it to', 'has no assignees', [{ ...BUILDING, assignees: [{ id: 0 }] }]],
  ['is not on the device', 'is not on this device yet', []],
])('Where the building %s, the form says so before it is filled in', async (_, why, buildings) => {
  await open(...buildings);
  expect(find('unscheduledTaskContent')!.textContent).toContain(`This building ${why}`);
  await press('btnCreateNewUnscheduledTask');
  expect(said).toEqual(['Please select an assignee']);
  expect(await getCalls()).toEqual([]);
  await setKV(getBuildingTag('40'), JSON.stringify({ data: [BUILDING] }));
  await shows('ddAssignToAddUnscheduledTask', 'Ann');
});

test('What is wrong with a new task is said in its order, and nothing is sent', async () => {
  await open(BUILDING);
  const wrong = [
    ['txtDaysAddUnscheduledTask', '2.5', 'Days to Complete is invalid'],
    ['txtDaysAddUnscheduledTask', '100000', 'Days to Complete must be less than 5 digits'],
    ['ddAssignToAddUnscheduledTask', '0', 'Please select an assignee'],
    ['txtNameAddUnscheduledTask', '', 'Task Name is required'],
    ['txtNameAddUnscheduledTask', 'x'.repeat(51), 'Task Name must be less than 50 characters'],
  ] as const;
  for (const [field, value] of wrong) {
    enter(field, value);
    await press('btnCreateNewUnscheduledTask');
  }
  expect(said).toEqual(wrong.map(([, , text]) => text));
  expect(await getCalls()).toEqual([]);
});

test.each([
  ['Marcus', '2', 1],
  ['Ann', '1', 0],
])(
  'A task is kept with its link, and in the lists of its assignee alone: %s',
  async (_, row, count) => {
    await open(BUILDING);
    enter('ddAssignToAddUnscheduledTask', row);
    await press('btnCreateNewUnscheduledTask');
    const { serviceRequestId: id } = (await created)!;
    expect([currentPage(), kept]).toEqual(['pageMenu', id]);
    expect(await pmTasks.read(id)).toMatchObject({ taskNote: 'Belt is torn', buildingId: '40' });
    expect(await getCalls()).toMatchObject([
      { write: { parameters: { sr: '17', srrobjid: '55', sr_externalMapping: id, si_id: '' } } },
    ]);
    expect(await myPMTasks.ids()).toHaveLength(count);
    expect(await myTasks.read()).toHaveLength(count);
  },
);
