/**
 * Which records have a work clock: those in buildings that track time. A clock that was started stays until
 * its time is committed, even if the building changes or is not on the device.
 */
import type { Building } from '../buildings/building.ts';
import type { Status } from './clock.ts';
import type { Timer } from './clocks.ts';

/** What this depends on. */
export interface Clocked {
  /** Undefined if it is not on the device. */
  readonly building: Building | undefined;
  readonly timer: Timer;
}

/** Undefined for a record without a clock: its hours are typed. */
export function clockStatus({ building, timer: { clock } }: Clocked): Status | undefined {
  return clock?.status ?? (building?.hasMobileTimeTracking ? 'start' : undefined);
}

/** Whether the record has a clock whose time isn't committed yet. */
export function awaitsTime(clocked: Clocked): boolean {
  const status = clockStatus(clocked);
  return status !== undefined && status !== 'commited';
}
