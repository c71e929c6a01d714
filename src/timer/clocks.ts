/**
 * Stores the user's work clocks, one for each record. At most one of them runs. All changes are store
 * operations, so that they can share a transaction with other changes:
 *
 *     await commit(setClockStatus(clock, 'stopped'));
 *     await save(workOrders, order, arrive(), setClockStatus(clock, 'running'));
 */
import { getPMO } from '../core/session/session.ts';
import type { StoreOps } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { lastingId } from '../records/reference.ts';
import { clockChange, secondsOf, type Clock, type Status } from './clock.ts';

const clocks = new Stored<readonly Clock[]>(
  () => `clocks_${getPMO().id}`,
  (json) => (Array.isArray(json) ? (json as Clock[]) : undefined),
  [],
);

/** When the client was last known to be open while a clock ran, in milliseconds since 1970. */
const lastTick = new Stored<number>(() => `lastTick_${getPMO().id}`, Number, 0);

export function readLastTick(): Promise<number> {
  return lastTick.read();
}

/** The last tick of this window: the time of day, and the time that the phone had been awake. */
let lastOfWindow = { at: Infinity, awake: 0 };

/**
 * Records that the client is open now. If the phone's time was changed by hand since the last tick, the start
 * of the running clock moves along, so that it counts neither more nor less.
 */
export function tick(): StoreOps {
  const before = lastOfWindow;
  const now = Date.now();
  lastOfWindow = { at: now, awake: performance.now() };
  const awake = lastOfWindow.awake - before.awake;
  let timeChange = 0;
  return [
    lastTick.updateOp((last) => {
      // The last tick may be another window's. Then it is unknown how long the phone was awake since.
      const isOwnTick = last >= before.at;
      timeChange = clockChange(now - last, isOwnTick ? awake : Infinity);
      return now;
    }),
    clocks.updateOp((all) =>
      timeChange === 0 ? all : all.map((clock) => moveBy(timeChange, clock)),
    ),
  ];
}

const moveBy = (moved: number, clock: Clock): Clock =>
  clock.status === 'running' ? { ...clock, since: clock.since + moved } : clock;

/** How many clocks are stored. The oldest committed ones are removed: nobody opens their records any more. */
const MOST_CLOCKS = 1000;

/** The store keys to watch for changes of clocks. */
export const clockKeys = (): readonly string[] => [clocks.key];

export function readClocks(): Promise<readonly Clock[]> {
  return clocks.read();
}

/** The clocks that matter to a record's screen. */
export interface Timer {
  /** The record's clock; undefined if it has never run. */
  readonly clock: Clock | undefined;
  /** The clock of another record, if that one runs. */
  readonly other: Clock | undefined;
}

export async function readTimer(record: Parameters<typeof lastingId>[0]): Promise<Timer> {
  const id = lastingId(record);
  const all = await clocks.read();
  return {
    clock: all.find((clock) => clock.id === id),
    other: all.find((clock) => clock.status === 'running' && clock.id !== id),
  };
}

const ALLOWED_FROM: Readonly<Record<Clock['status'], readonly Status[]>> = {
  running: ['start', 'paused', 'stopped'],
  paused: ['running'],
  stopped: ['running', 'paused'],
  commited: ['stopped'],
};

/** Thrown if another window has changed the clocks meanwhile, so that this change is no longer possible. */
export class ClockConflict extends Error {}

type RecordClock = Pick<Clock, 'id' | 'module'>;

/**
 * The operations that start, pause, stop or commit a clock. If that isn't possible, they throw
 * `ClockConflict`, which aborts the whole transaction.
 */
export function setClockStatus(
  { id, module }: RecordClock,
  status: Clock['status'],
  at = Date.now(),
): StoreOps {
  return [
    ...tick(),
    clocks.updateOp((all) => {
      const clock = all.find((one) => one.id === id);
      const isAnyRunning = status === 'running' && all.some((one) => one.status === 'running');
      if (isAnyRunning || !ALLOWED_FROM[status].includes(clock?.status ?? 'start'))
        throw new ClockConflict();
      const ticks = clock ? secondsOf(clock, at) : 0;
      return [
        { id, module, status, ticks, since: at },
        ...all.filter((one) => one !== clock),
      ].filter((one, index) => index < MOST_CLOCKS || one.status !== 'commited');
    }),
  ];
}

/** Pauses the running clock; with `only`, just that one. */
export function pause(only?: string): StoreOps {
  return [
    ...tick(),
    ...change(
      ({ id, status }) => status === 'running' && (only === undefined || id === only),
      (clock) => paused(clock, Date.now()),
    ),
  ];
}

/** Pauses a clock that ran when the client was closed, as of that moment, but none that was started since. */
export function pauseEnded(endedAt: number): StoreOps {
  return change(
    ({ status, since }) => status === 'running' && since <= endedAt,
    (clock) => ({ ...paused(clock, endedAt), endedAt }),
  );
}

/** Leaves that clock paused, and forgets when the client was closed: the user didn't work on after that. */
export function leavePaused(only: string): StoreOps {
  return change(
    ({ id }) => id === only,
    ({ id, module, status, ticks, since }) => ({ id, module, status, ticks, since }),
  );
}

/** Discards the clock and its time, unless that was committed as labor. */
export function discard(only: string): StoreOps {
  return [
    clocks.updateOp((all) => all.filter(({ id, status }) => id !== only || status === 'commited')),
  ];
}

const paused = (clock: Clock, at: number): Clock => ({
  ...clock,
  status: 'paused',
  ticks: secondsOf(clock, at),
});

function change(which: (clock: Clock) => boolean, to: (clock: Clock) => Clock): StoreOps {
  return [clocks.updateOp((all) => all.map((clock) => (which(clock) ? to(clock) : clock)))];
}
