/**
 * Shows the inspections of a list while they are still being loaded, with their progress. Each can be opened
 * as soon as it is stored.
 */
import { Listeners } from '../core/listeners.ts';
import { keysUnder, onChanged } from '../core/store/store.ts';
import { lastingId } from '../records/reference.ts';
import type { InspectionRow } from './inspection.ts';
import { inspections, type allInspections } from './repository.ts';

interface Arriving extends InspectionRow {
  /** The number of its sections. */
  readonly sections: number;
}

export interface ArrivingRow extends Arriving {
  /** How many of its sections were loaded. */
  readonly arrived: number;
}

/** The time between two updates of the page, in milliseconds: hundreds of sections may arrive in a second. */
const UPDATE_INTERVAL = 200;

/** The inspections being loaded, by the key of their list. */
const rows = new Map<string, readonly Arriving[]>();
/** The number of loaded sections, by the inspection's id. */
const arrived = new Map<string, number>();
/** The keys of those inspections that are stored by now. */
const storedKeys = new Set<string>();
const progressed = new Listeners();
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * The stored rows of a list, and then those that are being loaded. One of them may be stored already, for
 * instance because another list has it.
 */
export function withArriving<R extends InspectionRow>(
  stored: readonly R[],
  listKeys: readonly string[],
): readonly (R | InspectionRow | ArrivingRow)[] {
  const listed = new Set(stored.map(lastingId));
  const arriving = listKeys
    .flatMap((key) => rows.get(key) ?? [])
    .filter((row) => !listed.has(lastingId(row)))
    .map((row) => {
      const { serviceRequestId: id } = row;
      return storedKeys.has(inspections.key(id)) ? row : { ...row, arrived: arrived.get(id) ?? 0 };
    });
  return [...stored, ...arriving];
}

export function onArriving(listener: () => void, signal: AbortSignal): void {
  progressed.add(listener, signal);
}

/**
 * Shows these inspections as being loaded until `work` is done. One that the user completes meanwhile
 * disappears, as from any list.
 */
export async function whileArriving<T>(
  list: Pick<typeof allInspections, 'key' | 'removedIds'>,
  arriving: readonly Arriving[],
  work: () => Promise<T>,
): Promise<T> {
  const { key: listKey } = list;
  const controller = new AbortController();
  const keys = new Set(arriving.map(({ serviceRequestId }) => inspections.key(serviceRequestId)));
  async function showOpen(): Promise<void> {
    const removed = new Set(await list.removedIds());
    if (controller.signal.aborted) return;
    rows.set(
      listKey,
      arriving.filter(({ serviceRequestId }) => !removed.has(serviceRequestId)),
    );
  }
  async function find(stored: readonly string[]): Promise<void> {
    const found = stored.filter((key) => keys.has(key));
    if (found.length === 0) return;
    for (const key of found) storedKeys.add(key);
    await showOpen();
    emitSoon();
  }
  onChanged((stored) => void find(stored), controller.signal);
  if (keys.size > 0) await Promise.all((await keysUnder([inspections.key('')])).map(find));
  await showOpen();
  progressed.emit();
  try {
    return await work();
  } finally {
    controller.abort();
    rows.delete(listKey);
    if (rows.size === 0) {
      arrived.clear();
      storedKeys.clear();
    }
    progressed.emit();
  }
}

export function sectionArrived(inspectionId: string): void {
  if (rows.size === 0) return;
  arrived.set(inspectionId, (arrived.get(inspectionId) ?? 0) + 1);
  emitSoon();
}

function emitSoon(): void {
  timer ??= setTimeout(() => {
    timer = undefined;
    progressed.emit();
  }, UPDATE_INTERVAL);
}
