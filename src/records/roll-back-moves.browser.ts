import { beforeAll, expect, test, vi } from 'vitest';
import {
  delTransact,
  getCalls,
  getRefusedCalls,
  hasCalls,
  sendAgain,
} from '../core/queue/queue.ts';
import type { Session } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { commit } from '../core/store/store.ts';
import { openNetwork, synchronize } from '../sync/on-demand/mode.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { closeWork, putOnHold, reassign } from '../workorders/editor/changes.ts';
import { registerWorkOrders } from '../workorders/register.ts';
import { myWorkOrders, workOrders } from '../workorders/repository.ts';
import { rollBackMoves } from './roll-back-moves.ts';
import { myTasks } from './my-tasks.ts';
import { SILENTLY } from './reassign/assignment.ts';
import { addMyTasksItem, removeMyTasksItem } from './stored-tasks.ts';
import { save } from './save.ts';

const ORDER = { serviceRequestId: 17, buildingId: 40 };
const TASK = {
  serviceRequestId: '17',
  externalMapping: '',
  objectType: 'Work Order',
  buildingName: '',
  buildingId: '40',
  dateCreated: '',
  taskDescription: '',
} as const;

beforeAll(registerWorkOrders);

const session = { username: 'Ann', mustAcknowledge: false } as Session;
const summary = { text: 'Dry', isBillable: false, formValues: [] };
const toColleague = {
  assignee: { id: '9', name: 'Bo' },
  channels: SILENTLY,
  comment: '',
  isInternal: false,
};
const CLOSING = [closeWork('closeTask', summary, false), { status: 'Closed' }] as const;

test.each([
  ['a closing', 'while the client runs', 7, ...CLOSING],
  // The user isn't the assignee, but the server lists the order as theirs.
  ['a closing', 'before the client ends', 8, ...CLOSING],
  [
    'a new assignee',
    'while the client runs',
    7,
    reassign(toColleague, session),
    { assignToSelected: '9' },
  ],
] as const)(
  '%s that is refused %s leaves a record with the user in ON-DEMAND mode, until it is accepted',
  async (_, when, assignToSelected, writes, change) => {
    let isAccepting = false;
    const before = { ...ORDER, assignToSelected: String(assignToSelected), status: 'Open' };
    let order = before;
    const server = ({ subTT, fsbmt, sr }: Asked) => {
      if (fsbmt && !isAccepting) return { success: false, message: ['It is locked.'] };
      if (fsbmt) order = { ...before, ...change };
      if (subTT === 'GetMyTasksList') return { timestamp: 1, data: order === before ? [TASK] : [] };
      return { data: sr === '17' ? [order] : [] };
    };
    await startClient({
      session: { showWO: true, partyId: 7, manualSyncEnabled: true },
      server,
    });
    synchronize();
    await commit([
      [workOrders.key('17'), JSON.stringify({ data: [order] })],
      [myWorkOrders.key, JSON.stringify({ data: [order] }), 'list'],
      addMyTasksItem(TASK),
    ]);
    const shown = async () => {
      const { status, assignToSelected: assignee } = (await workOrders.read('17'))!;
      const rows = await myWorkOrders.ids();
      return { status, assignee, rows, tasks: (await myTasks.read())!.length };
    };
    const here = await shown();
    const { assignToSelected: assignee, status } = { ...before, ...change };
    const gone = { status, assignee, rows: [], tasks: 0 };
    expect(here).toMatchObject({ rows: ['17'], tasks: 1 });

    if (when === 'while the client runs') await rollBackMoves(stay());
    const shownOrder = (await workOrders.read('17'))!;
    await save(workOrders, shownOrder, writes, [removeMyTasksItem(shownOrder)]);
    expect(await shown()).toEqual(gone);
    const send = () => openNetwork(() => hasCalls());
    await send();
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
    expect(await send()).toBe(false);
    later.mockRestore();
    const [refused] = await getRefusedCalls();
    if (when !== 'while the client runs') await rollBackMoves(stay());
    await vi.waitFor(async () => expect(await shown()).toEqual(here));

    isAccepting = true;
    await sendAgain(refused!.reqId);
    expect(await send()).toBe(false);
    await vi.waitFor(async () => expect(await shown()).toEqual(gone));
  },
);

test('a change that is given up unsent is gone from its record in ON-DEMAND mode, too', async () => {
  const data = [{ ...ORDER, status: 'Open' }];
  await startClient({
    session: { showWO: true, manualSyncEnabled: true },
    server: () => ({ data }),
  });
  synchronize();
  await commit([[workOrders.key('17'), JSON.stringify({ data })]]);
  const isHeld = async () => (await workOrders.read('17'))!.isHeld;
  await rollBackMoves(stay());
  const hold = putOnHold({ comment: 'Part', isInternal: false }, false);
  await save(workOrders, (await workOrders.read('17'))!, hold);
  expect(await isHeld()).toBe(true);
  await delTransact((await getCalls())[0]!.reqId);
  await vi.waitFor(async () => expect(await isHeld()).toBe(false));
});
