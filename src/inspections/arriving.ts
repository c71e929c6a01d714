/**
 * Inspections that a list names while some are still on their way to the device: the page shows them
 * already, and how far they are. Each can be opened as soon as it is here.
 */
import { Listeners } from '../core/listeners.ts';
import { keysUnder, onChanged } from '../core/store/store.ts';
import { lastingId } from '../records/reference.ts';
import type { InspectionRow } from './inspection.ts';
import { inspections, type allInspections } from './repository.ts';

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
/** The sections that have come, by the inspection's id. */
const arrived = new Map<string, number>();
/** The keys of the inspections that are on the device. */
const here = new Set<string>();
const moved = new Listeners();
let next: ReturnType<typeof setTimeout> | undefined;

/** The rows of a list as it is stored, and those that it lacks: some may be here for another reason. */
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
      return here.has(inspections.key(id)) ? row : { ...row, arrived: arrived.get(id) ?? 0 };
    });
  return [...stored, ...arriving];
}

export function onArriving(listener: () => void, signal: AbortSignal): void {
  moved.add(listener, signal);
}

/** They arrive for as long as the work takes. One that the user ends meanwhile leaves the list, as always. */
export async function whileArriving<T>(
  list: Pick<typeof allInspections, 'key' | 'removedIds'>,
  arriving: readonly Arriving[],
  work: () => Promise<T>,
): Promise<T> {
  const { key: listKey } = list;
  const controller = new AbortController();
  const keys = new Set(arriving.map(({ serviceRequestId }) => inspections.key(serviceRequestId)));
  async function showOpen(): Promise<void> {
    const left = new Set(await list.removedIds());
    if (controller.signal.aborted) return;
    rows.set(
      listKey,
      arriving.filter(({ serviceRequestId }) => !left.has(serviceRequestId)),
    );
  }
  async function find(stored: readonly string[]): Promise<void> {
    const found = stored.filter((key) => keys.has(key));
    if (found.length === 0) return;
    for (const key of found) here.add(key);
    await showOpen();
    tellSoon();
  }
  onChanged((stored) => void find(stored), controller.signal);
  if (keys.size > 0) await Promise.all((await keysUnder([inspections.key('')])).map(find));
  await showOpen();
  moved.emit();
  try {
    return await work();
  } finally {
    controller.abort();
    rows.delete(listKey);
    if (rows.size === 0) {
      arrived.clear();
      here.clear();
    }
    moved.emit();
  }
}

export function sectionArrived(inspectionId: string): void {
  if (rows.size === 0) return;
  arrived.set(inspectionId, (arrived.get(inspectionId) ?? 0) + 1);
  tellSoon();
}

function tellSoon(): void {
  next ??= setTimeout(() => {
    next = undefined;
    moved.emit();
  }, PACE);
}
