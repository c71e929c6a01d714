/**
 * A clock runs as long as the client is open in some window. While it does, the moment is noted again
 * and again; when the client has ended, its next start pauses the clock there and offers to count the
 * time since, because phones end what is out of sight as they like.
 */
import { logError } from '../core/errors.ts';
import { Listeners } from '../core/listeners.ts';
import { getPMO, ownerOf } from '../core/session/session.ts';
import { commit, onChanged } from '../core/store/store.ts';
import { tryStore } from '../core/store/try-store.ts';
import { confirm } from '../core/strings/alerts.ts';
import { formatDate, formatTime } from '../core/text/dates.ts';
import { toHHMM } from '../core/text/hours.ts';
import { attempt } from '../kit/failures.ts';
import type { Clock } from './clock.ts';
import {
  clockKeys,
  ClockMoved,
  leavePaused,
  pauseEnded,
  readClocks,
  readLastTick,
  tick,
  turn,
} from './clocks.ts';

/** In milliseconds. */
const STEP = 10_000;

const ticks = new Listeners();
let isRunning = false;

/** Whether a clock of the user runs. */
export function isClockRunning(): boolean {
  return isRunning;
}

/** Told every ten seconds while a clock runs. */
export function onTick(listener: () => void, signal: AbortSignal): void {
  ticks.add(listener, signal);
}

/** From the beginning of a user's stay until its end. */
export async function keepTime(signal: AbortSignal): Promise<void> {
  await joinWindows(signal);
  if (signal.aborted) return;
  const note = () => {
    // Without room for it the last note stays.
    if (isRunning) void tryStore(commit(tick()));
  };
  const timer = setInterval(() => {
    if (!isRunning) return;
    note();
    ticks.emit();
  }, STEP);
  document.addEventListener('visibilitychange', note, { signal });
  signal.addEventListener('abort', () => {
    clearInterval(timer);
    isRunning = false;
  });
  const look = async () => {
    const clocks = await readClocks();
    isRunning = !signal.aborted && clocks.some(({ status }) => status === 'running');
  };
  onChanged((keys) => {
    if (clockKeys().some((key) => keys.includes(key))) void look();
  }, signal);
  await look();
}

/** Whoever finds no other window of this user open comes after the end of the client. */
async function joinWindows(signal: AbortSignal): Promise<void> {
  const name = `open for ${ownerOf(getPMO())}`;
  await navigator.locks.request(name, { ifAvailable: true }, async (lock) => {
    if (lock) await pauseLeftOver(signal).catch(logError);
  });
  if (signal.aborted) return;
  const left = new Promise((resolve) => signal.addEventListener('abort', resolve));
  await new Promise<void>((joined) => {
    void navigator.locks.request(name, { mode: 'shared' }, () => {
      joined();
      return left;
    });
  });
}

async function pauseLeftOver(signal: AbortSignal): Promise<void> {
  const running = (await readClocks()).find(({ status }) => status === 'running');
  if (running) await commit(pauseEnded(Math.max(running.since, await readLastTick())));
  const ended = (await readClocks()).find(({ endedAt }) => endedAt !== undefined);
  // Ahead of now it lies where the phone's time was set back since.
  if (ended) void attempt(() => offerRest(ended, Math.min(ended.endedAt!, Date.now()), signal));
}

const KEEP_PAUSED = 1;
const COUNT = 2;

/** Without an answer it is offered again at the next start. */
async function offerRest(clock: Clock, endedAt: number, signal: AbortSignal): Promise<void> {
  const ended = new Date(endedAt);
  const answer = await confirm(
    `Your timer was running when Vantro was closed at ${formatTime(ended)} on ${formatDate(ended)}. It is paused at ${toHHMM(Math.floor(clock.ticks / 60))}.\nDid you go on working? Then the time since is counted too, and the timer runs on.`,
    ['Keep Paused', 'Count It'],
  );
  if (signal.aborted) return;
  if (answer === KEEP_PAUSED) await commit(leavePaused(clock.id));
  if (answer !== COUNT) return;
  await commit(turn(clock, 'running', endedAt)).catch((error: unknown) => {
    // They have gone on by themselves meanwhile.
    if (!(error instanceof ClockMoved)) throw error;
  });
}
