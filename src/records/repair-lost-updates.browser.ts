import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { hasCalls, hasCallsInstant, makeCall } from '../core/queue/queue.ts';
import { setOnline } from '../core/requests/online.ts';
import { stay } from '../core/session/stay.ts';
import { openNetwork, synchronize } from '../sync/on-demand/mode.ts';
import { changeReq } from '../testing/change.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { closeWork, putOnHold, setFlag } from '../workorders/editor/changes.ts';
import { registerWorkOrders } from '../workorders/register.ts';
import { workOrders } from '../workorders/repository.ts';
import { decodeWorkOrder, type WorkOrder } from '../workorders/work-order.ts';
import { callsOf, save, type Write } from './save.ts';
import { repairLostUpdates } from './repair-lost-updates.ts';

beforeAll(registerWorkOrders);

const BEFORE = { serviceRequestId: 17, buildingId: 40, flagSelected: 1, alert: false };
const flag = (id: string, isCritical = false) => setFlag({ id, name: '' }, isCritical);
const hold = putOnHold({ comment: 'Part', isInternal: false }, false);
const END = { text: 'Done', isBillable: false, formValues: [] };

interface Case {
  readonly changes: readonly Write<WorkOrder>[];
  /** The order's fields as another phone changes them after each change here. */
  readonly meanwhile?: object;
  /** What the user changes in another window after that. */
  readonly elsewhere?: Write<WorkOrder>;
  /** The order's fields as the office or another phone changes them within the next seconds. */
  readonly others: object;
  /** What a colleague makes of it after the phone has looked, while it goes on sending. */
  readonly later?: object;
  /** The delays, in seconds, after which further changes are sent, each of something else. */
  readonly more?: readonly number[];
  /** How long the phone sleeps before it can check, in seconds. */
  readonly pause?: number;
  readonly losesNetwork?: true;
  /** Flag and Critical of the repair; absent if none is expected. */
  readonly again?: readonly [string, string];
}

test.each<[string, Case]>([
  ['was taken back', { changes: [flag('2')], others: {}, again: ['2', ''] }],
  [
    'was taken back by another change',
    { changes: [flag('2')], others: { alert: true }, again: ['2', 'true'] },
  ],
  [
    'a colleague puts back later, while the phone still sends all else',
    { changes: [flag('2')], others: { flagSelected: 2 }, more: [15, 15], later: {} },
  ],
  ['has another value since', { changes: [flag('2')], others: { flagSelected: 3 } }],
  ['was put back some time later', { changes: [flag('2')], others: {}, pause: 21 }],
  [
    'was taken back while the phone still sent all else',
    { changes: [flag('2')], others: {}, more: [15, 15, 15], again: ['2', ''] },
  ],
  [
    'was put back since the phone had lost its network',
    { changes: [flag('2')], others: {}, losesNetwork: true },
  ],
  ['has come', { changes: [flag('2')], others: { flagSelected: 2, alert: true } }],
  ['is over', { changes: [flag('2')], others: { status: 'Closed' } }],
  [
    'was changed twice here',
    { changes: [flag('2'), flag('2', true)], others: {}, again: ['2', 'true'] },
  ],
  ['the user has changed back', { changes: [flag('2'), flag('1')], others: {} }],
  [
    'the user has changed back in another window',
    { changes: [flag('2')], elsewhere: flag('1'), others: {} },
  ],
  [
    'the user has changed back as another phone has',
    { changes: [flag('2'), flag('1')], meanwhile: { flagSelected: 1 }, others: {} },
  ],
  ['the user has changed back in another way', { changes: [flag('1', true), hold], others: {} }],
  [
    'the user has ended since',
    { changes: [flag('2'), closeWork('closeTask', END, false)], others: {} },
  ],
])(
  'what %s is sent again only if the update is lost',
  async (
    _,
    { changes, elsewhere, meanwhile, others, later, more = [], pause = 0, losesNetwork, again },
  ) => {
    const realTimeout = setTimeout;
    const settled = () => new Promise((resolve) => realTimeout(resolve, 150));
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    let order: object = BEFORE;
    const sent: Asked[] = [];
    await startClient({
      session: { manualSyncEnabled: true },
      server(asked) {
        if (!asked['fsbmt']) return { data: [order] };
        if (asked['fsbmt'] === 'submitComment') return {};
        sent.push(asked);
        const { flag = 1, prm_alert = '' } = asked;
        order = { ...BEFORE, flagSelected: flag, alert: prm_alert, ...meanwhile };
        return {};
      },
    });
    synchronize();
    repairLostUpdates(stay());
    let shown = decodeWorkOrder(BEFORE);
    for (const change of changes) {
      await save(workOrders, shown, change);
      shown = (await workOrders.read('17'))!;
    }
    await openNetwork(hasCalls);
    expect(sent).toHaveLength(changes.length);
    if (elsewhere) {
      const [made] = callsOf(workOrders, shown, [elsewhere]);
      new BroadcastChannel('accepted').postMessage({ sent: made, made, at: Date.now() });
      await settled();
    }

    order = { ...BEFORE, ...others };
    const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
    onTestFinished(() => void vi.restoreAllMocks());
    const sleep = (seconds: number) => now.mockReturnValue(Date.now() + seconds * 1000);
    async function pass(seconds: number): Promise<void> {
      sleep(seconds);
      vi.advanceTimersByTime(seconds * 1000);
      await settled();
    }
    for (const seconds of more) {
      await pass(seconds);
      await makeCall(changeReq({ subTT: 'UpdateWO', comment: 'Valve shut' }));
      await openNetwork(hasCalls);
      if (later) order = { ...BEFORE, ...later };
    }
    sleep(pause);
    if (losesNetwork) {
      setOnline(false);
      setOnline(true);
    }
    await pass(15);
    await vi.waitFor(async () => expect(await hasCallsInstant()).toBe(false));
    const repairs = () => sent.slice(changes.length).map((one) => [one['flag'], one['prm_alert']]);
    await vi.waitFor(() => expect(repairs().slice(-1)).toEqual(again ? [again] : []));
  },
);
