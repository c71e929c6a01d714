/**
 * Inspections that a list names while they are still on their way to the device: the page shows them
 * already, and how far they are.
 */
import { Listeners } from '../core/listeners.ts';
import { lastingId } from '../records/reference.ts';
import type { InspectionRow } from './inspection.ts';

interface Arriving extends InspectionRow {
  /** How many it has. */
  readonly sections: number;
}

export interface ArrivingRow extends Arriving {
  /** How many of them are there. */
  readonly arrived: number;
}

/** As often as people can follow, in milliseconds: hundreds of sections may come in a second. */
const PACE = 200;

/** By the key of their list. */
const rows = new Map<string, readonly Arriving[]>();
/** By the inspection's id. */
const arrived = new Map<string, number>();
const moved = new Listeners();
let next: ReturnType<typeof setTimeout> | undefined;

/** The rows of a list as it is stored, and those that it lacks: some may be here for another reason. */
export function withArriving<R extends InspectionRow>(
  stored: readonly R[],
  listKeys: readonly string[],
): readonly (R | ArrivingRow)[] {
  const here = new Set(stored.map(lastingId));
  const arriving = listKeys
    .flatMap((key) => rows.get(key) ?? [])
    .filter((row) => !here.has(lastingId(row)))
    .map((row) => ({ ...row, arrived: arrived.get(row.serviceRequestId) ?? 0 }));
  return [...stored, ...arriving];
}

export function onArriving(listener: () => void, signal: AbortSignal): void {
  moved.add(listener, signal);
}

/** They arrive for as long as the work takes. */
export async function whileArriving<T>(
  listKey: string,
  arriving: readonly Arriving[],
  work: () => Promise<T>,
): Promise<T> {
  rows.set(listKey, arriving);
  moved.tell();
  try {
    return await work();
  } finally {
    rows.delete(listKey);
    if (rows.size === 0) arrived.clear();
    moved.tell();
  }
}

export function sectionArrived(inspectionId: string): void {
  if (rows.size === 0) return;
  arrived.set(inspectionId, (arrived.get(inspectionId) ?? 0) + 1);
  next ??= setTimeout(() => {
    next = undefined;
    moved.tell();
  }, PACE);
}
