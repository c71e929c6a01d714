/**
 * A work clock: the seconds counted, and the moment since when it runs. What it shows is computed
 * from them, so that time counts in full whatever the phone did meanwhile.
 */
import type { ModuleName } from '../sync/modules.ts';

export interface Clock {
  /** The record's, as `lastingId` gives it. */
  readonly id: string;
  readonly module: ModuleName;
  readonly status: 'running' | 'paused' | 'stopped' | 'commited';
  /** Seconds counted until `since`. */
  readonly ticks: number;
  /** Of a running one, in milliseconds since 1970. */
  readonly since: number;
  /** When the client ended while it ran, until the user has said whether they worked on. */
  readonly endedAt?: number;
}

/** One that has never run is not kept. */
export type Status = Clock['status'] | 'start';

export function secondsOf({ status, ticks, since }: Clock, now: number): number {
  // The phone's time may have been set back since the last tick.
  return status === 'running' ? ticks + Math.max(0, now - since) / 1000 : ticks;
}

const HALF_A_DAY = 12 * 60 * 60 * 1000;
const MOMENTS = 5 * 60 * 1000;

/**
 * By how much the phone's time was set, when this much of it has passed since the last tick, in
 * milliseconds, and the phone was awake for so many of them. Its sleep is work too, but none of half a
 * day goes by without some minutes awake.
 */
export function setBy(passed: number, awake: number): number {
  return passed < 0 || (passed >= HALF_A_DAY && awake < MOMENTS) ? passed : 0;
}

/** In hours; what is missing, negative or no number counts as 0. */
interface Limits {
  readonly mobileTimeTrackingMinHrs: number;
  readonly mobileTimeTrackingIncrHrs: number;
}

/** What is billed for so many seconds: at least the building's minimum, and above it whole increments. */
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
