/**
 * When a record has a work clock: where its building has time tracked, and, once one was started, until
 * its time is committed, whatever the building says by then or is not there to say.
 */
import type { Building } from '../buildings/building.ts';
import type { Status } from './clock.ts';
import type { Timer } from './clocks.ts';

/** What has to be known of a record for it. */
export interface Clocked {
  /** Undefined while the device doesn't have it. */
  readonly building: Building | undefined;
  readonly timer: Timer;
}

/** Undefined for a record without a clock: its hours are typed. */
export function clockStatus({ building, timer: { clock } }: Clocked): Status | undefined {
  return clock?.status ?? (building?.hasMobileTimeTracking ? 'start' : undefined);
}

/** Whether the clock has still to tell how long the work took. */
export function awaitsTime(clocked: Clocked): boolean {
  const status = clockStatus(clocked);
  return status !== undefined && status !== 'commited';
}
