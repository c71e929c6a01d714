import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { hasCalls, hasCallsInstant } from '../core/queue/queue.ts';
import { acceptedChanges } from '../core/queue/sending/accepted-changes.ts';
import { stay } from '../core/session/stay.ts';
import { openNetwork, synchronize } from '../sync/on-demand/mode.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { endWork, putOnHold, setFlag } from '../workorders/editor/changes.ts';
import { registerWorkOrders } from '../workorders/register.ts';
import { workOrders } from '../workorders/repository.ts';
import { decodeWorkOrder, type WorkOrder } from '../workorders/work-order.ts';
import { save, type Write } from './save.ts';
import { repairLostUpdates } from './repair-lost-updates.ts';

beforeAll(registerWorkOrders);

const BEFORE = { serviceRequestId: 17, buildingId: 40, flagSelected: 1, alert: false };
const flag = (id: string, isCritical = false) => setFlag({ id, name: '' }, isCritical);
const hold = putOnHold({ comment: 'Part', isInternal: false }, false);
const END = { text: 'Done', isBillable: false, labor: undefined, formValues: [] };

interface Case {
  readonly changes: readonly Write<WorkOrder>[];
  /** What another phone makes of it after each of them. */
  readonly meanwhile?: object;
  /** What the office or another phone makes of it within the next seconds. */
  readonly others: object;
  /** In minutes, how long the phone lay in a pocket before it could look. */
  readonly pause?: number;
  /** Flag and Critical, as they are told again. */
  readonly again?: readonly [string, string];
}

test.each<[string, Case]>([
  ['was taken back', { changes: [flag('2')], others: {}, again: ['2', ''] }],
  [
    'was taken back by another change',
    { changes: [flag('2')], others: { alert: true }, again: ['2', 'true'] },
  ],
  ['has another value since', { changes: [flag('2')], others: { flagSelected: 3 } }],
  ['was put back minutes later', { changes: [flag('2')], others: {}, pause: 3 }],
  ['has come', { changes: [flag('2')], others: { flagSelected: 2, alert: true } }],
  ['is over', { changes: [flag('2')], others: { status: 'Closed' } }],
  [
    'was changed twice here',
    { changes: [flag('2'), flag('2', true)], others: {}, again: ['2', 'true'] },
  ],
  ['the user has changed back', { changes: [flag('2'), flag('1')], others: {} }],
  [
    'the user has changed back as another phone has',
    { changes: [flag('2'), flag('1')], meanwhile: { flagSelected: 1 }, others: {} },
  ],
  ['the user has changed back in another way', { changes: [flag('1', true), hold], others: {} }],
  ['the user has ended since', { changes: [flag('2'), endWork('closeTask', END)], others: {} }],
])(
  'what %s is told again only where it is lost',
  async (_, { changes, meanwhile, others, pause = 0, again }) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    let order: object = BEFORE;
    const told: Asked[] = [];
    await startClient({
      session: { manualSyncEnabled: true },
      server(asked) {
        if (!asked['fsbmt']) return { data: [order] };
        told.push(asked);
        const { flag = 1, prm_alert = '' } = asked;
        order = { ...BEFORE, flagSelected: flag, alert: prm_alert, ...meanwhile };
        return {};
      },
    });
    synchronize();
    let shown = decodeWorkOrder(BEFORE);
    for (const change of changes) {
      await save(workOrders, shown, change);
      shown = (await workOrders.read('17'))!;
    }
    await openNetwork(hasCalls);
    expect(told).toHaveLength(changes.length);

    order = { ...BEFORE, ...others };
    const now = Date.now() + pause * 60_000;
    vi.spyOn(Date, 'now').mockReturnValue(now);
    onTestFinished(() => void vi.restoreAllMocks());
    // The client may have ended meanwhile.
    repairLostUpdates(stay());
    vi.advanceTimersByTime(15_000);
    await vi.waitFor(async () => expect(await acceptedChanges()).toEqual([]));
    await vi.waitFor(async () => expect(await hasCallsInstant()).toBe(false));
    const more = told.slice(changes.length).map((one) => [one['flag'], one['prm_alert']]);
    expect(more).toEqual(again ? [again] : []);
    // Whatever becomes of it then.
    expect(await acceptedChanges()).toEqual([]);
  },
);

test('phones that have lost something at the same moment look one after the other', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await startClient();
  const waiting = vi.getTimerCount();
  vi.spyOn(Math, 'random').mockReturnValueOnce(0).mockReturnValueOnce(0.5);
  onTestFinished(() => void vi.restoreAllMocks());
  for (const _ of ['phone', 'tablet']) repairLostUpdates(stay());
  vi.advanceTimersByTime(10_000);
  expect(vi.getTimerCount()).toBe(waiting + 1);
});
