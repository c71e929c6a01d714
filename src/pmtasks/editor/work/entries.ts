/** Meter readings as the user has entered them and not yet saved. */
import type { MeterReading } from '../../pm-task.ts';

export type Entry = Partial<Pick<MeterReading, 'value' | 'locationValue'>>;

/** By the reading's id. */
export type Entries = Readonly<Record<string, Entry>>;

export function entered(readings: readonly MeterReading[], entries: Entries): MeterReading[] {
  return readings.map((reading) => ({ ...reading, ...entries[reading.id] }));
}
