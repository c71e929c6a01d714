/**
 * Inspections that a list names while they are still on their way to the device: the page shows them
 * already, and how far they are.
 */
import { Listeners } from '../core/listeners.ts';
import type { InspectionRow } from './inspection.ts';

export interface ArrivingRow extends InspectionRow {
  /** Its sections, and how many of them are there. */
  readonly sections: number;
  readonly arrived: number;
}

/** By the key of their list. */
const rows = new Map<string, readonly ArrivingRow[]>();
const moved = new Listeners();

export const arrivingIn = (listKey: string): readonly ArrivingRow[] => rows.get(listKey) ?? [];

export function onArriving(listener: () => void, signal: AbortSignal): void {
  moved.add(listener, signal);
}

/** They arrive for as long as the work takes. */
export async function whileArriving<T>(
  listKey: string,
  arriving: readonly ArrivingRow[],
  work: () => Promise<T>,
): Promise<T> {
  rows.set(listKey, arriving);
  moved.tell();
  try {
    return await work();
  } finally {
    rows.delete(listKey);
    moved.tell();
  }
}

export function sectionArrived(inspectionId: string): void {
  for (const [listKey, all] of rows) {
    const next = all.map((row) =>
      row.serviceRequestId === inspectionId ? { ...row, arrived: row.arrived + 1 } : row,
    );
    rows.set(listKey, next);
  }
  moved.tell();
}
