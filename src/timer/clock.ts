/**
 * A work clock: the seconds counted so far, and the time at which it was started again. The time that it
 * shows is computed from these, so that nothing is lost while the phone sleeps.
 */
import { CONST } from '../core/constants.ts';
import type { ModuleName } from '../sync/modules.ts';

export interface Clock {
  /** The id of its record, from `lastingId`. */
  readonly id: string;
  readonly module: ModuleName;
  readonly status: 'running' | 'paused' | 'stopped' | 'commited';
  /** Seconds counted until `since`. */
  readonly ticks: number;
  /** When a running clock was started, in milliseconds since 1970. */
  readonly since: number;
  /** When the client was closed while the clock ran, until the user has said whether they worked on. */
  readonly endedAt?: number;
}

/** 'start' for a clock that has never run: it isn't stored. */
export type Status = Clock['status'] | 'start';

export function secondsOf({ status, ticks, since }: Clock, now: number): number {
  // The phone's time may have been set back since the last tick.
  return status === 'running' ? ticks + Math.max(0, now - since) / 1000 : ticks;
}

const HALF_A_DAY = CONST.ONE_DAY / 2;

/**
 * By how much the phone's time was changed by hand, in milliseconds; 0 if it wasn't. `passed` is the time
 * since the last tick, `awake` the part of it during which the phone was awake. Sleep counts as work, but in
 * half a day a phone is always awake for some minutes.
 */
export function clockChange(passed: number, awake: number): number {
  return passed < 0 || (passed >= HALF_A_DAY && awake < CONST.FIVE_MINUTES) ? passed : 0;
}

/** In hours; a missing, negative or invalid value counts as 0. */
interface Limits {
  readonly mobileTimeTrackingMinHrs: number;
  readonly mobileTimeTrackingIncrHrs: number;
}

/** The seconds to bill for this time: at least the building's minimum, and above that whole increments. */
export function billableSeconds(
  seconds: number,
  { mobileTimeTrackingMinHrs, mobileTimeTrackingIncrHrs }: Limits,
): number {
  const [least, step] = [mobileTimeTrackingMinHrs, mobileTimeTrackingIncrHrs].map((hours) =>
    hours > 0 ? Math.round(hours * 3600) : 0,
  ) as [number, number];
  if (seconds <= least) return least;
  return step ? least + Math.ceil((seconds - least) / step) * step : seconds;
}
