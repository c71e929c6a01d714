/** The user's unsaved entries of meter readings. */
import type { MeterReading } from '../../pm-task.ts';

export type Entry = Partial<Pick<MeterReading, 'value' | 'locationValue'>>;

/** By the reading's id. */
export type Entries = Readonly<Record<string, Entry>>;

export function withEntries(readings: readonly MeterReading[], entries: Entries): MeterReading[] {
  return readings.map((reading) => ({ ...reading, ...entries[reading.id] }));
}
