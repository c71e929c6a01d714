/**
 * The user's work clocks, one for each record; at most one of them runs. They change by steps of a
 * transaction, so that what belongs together is kept together:
 *
 *     await commit(turn(clock, 'stopped'));
 *     await save(arrive(), turn(clock, 'running'));
 */
import { getPMO } from '../core/session/session.ts';
import type { StoreOps } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { lastingId } from '../records/reference.ts';
import { secondsOf, setBy, type Clock, type Status } from './clock.ts';

const clocks = new Stored<readonly Clock[]>(
  () => `clocks_${getPMO().id}`,
  (json) => (Array.isArray(json) ? (json as Clock[]) : undefined),
  [],
);

/** When the client was last seen open while one of them ran, in milliseconds since 1970. */
const lastTick = new Stored<number>(() => `lastTick_${getPMO().id}`, Number, 0);

export function readLastTick(): Promise<number> {
  return lastTick.read();
}

/** The last tick of this window, and when that was by the time that only passes while the phone is awake. */
let ticked = { at: Infinity, awake: 0 };

/**
 * Says that the client is open now. Where the phone's time was set since it was last said, the clock
 * that runs moves along: what it has counted stays.
 */
export function tick(): StoreOps {
  const before = ticked;
  const now = Date.now();
  ticked = { at: now, awake: performance.now() };
  const awake = ticked.awake - before.awake;
  let moved = 0;
  return [
    lastTick.updateOp((last) => {
      // This is another window's, or there was no room for the last one: nobody knows how long the phone was awake since.
      const isKept = last >= before.at;
      moved = setBy(now - last, isKept ? awake : Infinity);
      return now;
    }),
    clocks.updateOp((all) => (moved === 0 ? all : all.map((clock) => moveBy(moved, clock)))),
  ];
}

const moveBy = (moved: number, clock: Clock): Clock =>
  clock.status === 'running' ? { ...clock, since: clock.since + moved } : clock;

/** The committed ones that are remembered: theirs are records that nobody opens any more. */
const REMEMBERED = 1000;

/** Whatever changes here changes the clocks. */
export const clockKeys = (): readonly string[] => [clocks.key];

export function readClocks(): Promise<readonly Clock[]> {
  return clocks.read();
}

/** What a record's screen has to know. */
export interface Timer {
  /** Undefined while it has never run. */
  readonly clock: Clock | undefined;
  /** That of another record, while it runs. */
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

const FROM: Readonly<Record<Clock['status'], readonly Status[]>> = {
  running: ['start', 'paused', 'stopped'],
  paused: ['running'],
  stopped: ['running', 'paused'],
  commited: ['stopped'],
};

/** The clock is no longer as the user saw it: another window was faster. */
export class ClockMoved extends Error {}

type Whose = Pick<Clock, 'id' | 'module'>;

/** Fails with `ClockMoved`, and with it all else that was to be kept, where the clock can't turn to this. */
export function turn({ id, module }: Whose, status: Clock['status'], at = Date.now()): StoreOps {
  return [
    ...tick(),
    clocks.updateOp((all) => {
      const clock = all.find((one) => one.id === id);
      const isTaken = status === 'running' && all.some((one) => one.status === 'running');
      if (isTaken || !FROM[status].includes(clock?.status ?? 'start')) throw new ClockMoved();
      const ticks = clock ? secondsOf(clock, at) : 0;
      return [
        { id, module, status, ticks, since: at },
        ...all.filter((one) => one !== clock),
      ].filter((one, index) => index < REMEMBERED || one.status !== 'commited');
    }),
  ];
}

/** Pauses the clock that runs, whichever it is, or `only` this one while it does. */
export function pause(only?: string): StoreOps {
  return [
    ...tick(),
    ...change(
      ({ id, status }) => status === 'running' && (only === undefined || id === only),
      (clock) => paused(clock, Date.now()),
    ),
  ];
}

/** Pauses the clock that ran when the client ended, at that moment. */
export function pauseEnded(endedAt: number): StoreOps {
  return change(
    ({ status }) => status === 'running',
    (clock) => ({ ...paused(clock, endedAt), endedAt }),
  );
}

/** The user has not worked on after that. */
export function leavePaused(only: string): StoreOps {
  return change(
    ({ id }) => id === only,
    ({ id, module, status, ticks, since }) => ({ id, module, status, ticks, since }),
  );
}

/** Forgets the clock and its time, unless that has become labor. */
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
