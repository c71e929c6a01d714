import { beforeAll, expect, test, vi } from 'vitest';
import { getRefusedCalls, hasCalls, sendAgain } from '../core/queue/queue.ts';
import { stay } from '../core/session/stay.ts';
import { commit } from '../core/store/store.ts';
import { openNetwork, synchronize } from '../sync/on-demand/mode.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { endWork } from '../workorders/editor/changes.ts';
import { registerWorkOrders } from '../workorders/register.ts';
import { myWorkOrders, workOrders } from '../workorders/repository.ts';
import { followEnds } from './follow-ends.ts';
import { myTasks } from './my-tasks.ts';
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

test.each([
  ['while the client runs', 7],
  // The server lists it for reasons of its own.
  ['before the client ends', 8],
])(
  'an end that is refused %s leaves its record open in ON-DEMAND mode, until it is taken',
  async (when, assignToSelected) => {
    let takesEnds = false;
    let status = 'Open';
    const server = ({ subTT, fsbmt, sr }: Asked) => {
      if (fsbmt && !takesEnds) return { success: false, message: ['It is locked.'] };
      if (fsbmt) status = 'Closed';
      if (subTT === 'GetMyTasksList')
        return { timestamp: 1, data: status === 'Open' ? [TASK] : [] };
      return { data: sr === '17' ? [{ ...ORDER, assignToSelected, status }] : [] };
    };
    await startClient({
      session: { showWO: true, partyId: 7, manualSyncEnabled: true },
      server,
    });
    synchronize();
    const order = { ...ORDER, assignToSelected, status };
    await commit([
      [workOrders.key('17'), JSON.stringify({ data: [order] })],
      [myWorkOrders.key, JSON.stringify({ data: [order] }), 'list'],
      addMyTasksItem(TASK),
    ]);
    const shown = async () => ({
      status: (await workOrders.read('17'))!.status,
      rows: await myWorkOrders.ids(),
      tasks: (await myTasks.read())!.length,
    });

    if (when === 'while the client runs') await followEnds(stay());
    const summary = { text: 'Dry', isBillable: false, labor: '', entered: [] };
    const shownOrder = (await workOrders.read('17'))!;
    const closing = endWork('closeTask', summary);
    await save(workOrders, shownOrder, closing, [removeMyTasksItem(shownOrder)]);
    expect(await shown()).toEqual({ status: 'Closed', rows: [], tasks: 0 });
    const send = () => openNetwork(() => hasCalls());
    await send();
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
    expect(await send()).toBe(false);
    later.mockRestore();
    const [refused] = await getRefusedCalls();
    if (when !== 'while the client runs') await followEnds(stay());
    await vi.waitFor(async () =>
      expect(await shown()).toEqual({ status: 'Open', rows: ['17'], tasks: 1 }),
    );

    takesEnds = true;
    await sendAgain(refused!.reqId);
    expect(await send()).toBe(false);
    await vi.waitFor(async () =>
      expect(await shown()).toEqual({ status: 'Closed', rows: [], tasks: 0 }),
    );
  },
);
