/**
 * Keeps a clock running while the client is open in some window, by storing the time every few seconds.
 * Phones close apps that are out of sight. So the next start pauses the clock at the last stored time, and
 * asks the user whether to count the time since.
 */
import { logError } from '../core/errors.ts';
import { Listeners } from '../core/listeners.ts';
import { getPMO, ownerOf } from '../core/session/session.ts';
import { commit, onChanged } from '../core/store/store.ts';
import { retryStoring, tryStore } from '../core/store/try-store.ts';
import { confirm } from '../kit/dialogs.ts';
import { formatDate, formatTime } from '../core/text/dates.ts';
import { toHHMM } from '../core/text/hours.ts';
import { awake, frozen } from '../device/frozen.ts';
import { attempt } from '../kit/failures.ts';
import type { Clock } from './clock.ts';
import {
  clockKeys,
  ClockConflict,
  leavePaused,
  pauseEnded,
  readClocks,
  readLastTick,
  tick,
  setClockStatus,
} from './clocks.ts';

/** The time between two ticks, in milliseconds. */
const INTERVAL = 10_000;

const ticks = new Listeners();
let isRunning = false;

/** Whether a clock of the user runs. */
export function isClockRunning(): boolean {
  return isRunning;
}

/** Called every ten seconds while a clock runs. */
export function onTick(listener: () => void, signal: AbortSignal): void {
  ticks.add(listener, signal);
}

/** Runs from a user's log-in to their log-out. */
export async function keepTime(signal: AbortSignal): Promise<void> {
  await joinWindows(signal);
  if (signal.aborted) return;
  const storeTick = () => {
    // On a full disk the last stored time stays.
    if (isRunning) void tryStore(commit(tick()));
  };
  const timer = setInterval(() => {
    if (!isRunning) return;
    storeTick();
    ticks.emit();
  }, INTERVAL);
  document.addEventListener('visibilitychange', storeTick, { signal });
  signal.addEventListener('abort', () => {
    clearInterval(timer);
    isRunning = false;
  });
  const checkClocks = async () => {
    const clocks = await readClocks();
    isRunning = !signal.aborted && clocks.some(({ status }) => status === 'running');
  };
  onChanged((keys) => {
    if (clockKeys().some((key) => keys.includes(key))) void checkClocks();
  }, signal);
  await checkClocks();
}

/** All windows of a user share a lock. If none holds it, the client was closed before this one opened. */
async function joinWindows(signal: AbortSignal): Promise<void> {
  const name = `open for ${ownerOf(getPMO())}`;
  await navigator.locks.request(name, { ifAvailable: true }, async (lock) => {
    if (lock) await pauseInterrupted(signal).catch(logError);
  });
  await new Promise<void>((joined) => void share(name, signal, joined));
}

/**
 * Shares the lock until the signal ends, but not while the browser has frozen this window: that may last for
 * days, and would hide that the others were closed.
 */
async function share(name: string, signal: AbortSignal, joined: () => void): Promise<void> {
  while (!signal.aborted) {
    const isOver = new Promise((resolve) => {
      for (const end of [signal, frozen()]) end.addEventListener('abort', resolve);
    });
    await navigator.locks.request(name, { mode: 'shared' }, () => {
      joined();
      return isOver;
    });
    await awake();
  }
  joined();
}

async function pauseInterrupted(signal: AbortSignal): Promise<void> {
  const running = (await readClocks()).find(({ status }) => status === 'running');
  if (running) {
    const endedAt = Math.max(running.since, await readLastTick());
    await retryStoring(() => tryStore(commit(pauseEnded(endedAt))), signal);
  }
  if (signal.aborted) return;
  const ended = (await readClocks()).find(({ endedAt }) => endedAt !== undefined);
  // It may lie ahead of now, if the phone's time was set back since.
  if (ended) void attempt(() => askToCount(ended, Math.min(ended.endedAt!, Date.now()), signal));
}

const KEEP_PAUSED = 1;
const COUNT = 2;

/** Asks whether to count the time since the client was closed. If unanswered, the next start asks again. */
async function askToCount(clock: Clock, endedAt: number, signal: AbortSignal): Promise<void> {
  const ended = new Date(endedAt);
  const answer = await confirm(
    `Your timer was running when Vantro was closed at ${formatTime(ended)} on ${formatDate(ended)}. It is paused at ${toHHMM(Math.floor(clock.ticks / 60))}.\nDid you go on working? Then the time since is counted too, and the timer runs on.`,
    ['Keep Paused', 'Count It'],
  );
  if (signal.aborted) return;
  if (answer === KEEP_PAUSED) await commit(leavePaused(clock.id));
  if (answer !== COUNT) return;
  await commit(setClockStatus(clock, 'running', endedAt)).catch((error: unknown) => {
    // The user has changed the clock meanwhile.
    if (!(error instanceof ClockConflict)) throw error;
  });
}
