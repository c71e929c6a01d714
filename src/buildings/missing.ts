/**
 * Loads buildings that are not on the device, as soon as there is a network: a load has failed for them, or
 * the user got them since. Until then their rules are unknown: nothing may be decided as if they were known.
 */
import { LoadFailure } from '../core/reads/failure.ts';
import type { Reason } from '../core/requests/failure.ts';
import { getKV, getKVs } from '../core/store/store.ts';
import { keepFresh } from '../sync/engine/fresh.ts';
import type { Row } from '../sync/engine/load-list.ts';
import { startRun } from '../sync/engine/run.ts';
import { getBuilding, getBuildingTag } from './buildings.ts';
import { BUILDINGS, cacheLists, partsKey } from './loaders.ts';

/** Stored for a building that the server can't send. */
const NONE = '{}';

/** Whether the building is not on the device, and the server hasn't been asked for it yet. */
export async function isAwaited(buildingId: string): Promise<boolean> {
  return Number(buildingId) !== 0 && !(await getKV(getBuildingTag(buildingId)));
}

/** Reads missing buildings, now and whenever the network is back, until the signal ends. */
export function loadMissingBuildings(signal: AbortSignal): Promise<void> {
  return keepFresh(
    () => runInOrder(readMissing),
    signal,
    () => false,
  );
}

/** The same for the building of an open record, which may be in no list yet. */
export function loadMissingBuilding(buildingId: string, signal: AbortSignal): Promise<void> {
  async function read(): Promise<void> {
    if (!(await getBuilding(buildingId))) await readMissing(buildingId);
  }
  return keepFresh(
    () => runInOrder(read),
    signal,
    () => false,
  );
}

let last: Promise<unknown> = Promise.resolve();

/** Runs these reads one after the other, so that none reads again what another has just stored. */
function runInOrder(read: () => Promise<void>): Promise<void> {
  const done = last.then(read);
  last = done.catch(() => {});
  return done;
}

async function readMissing(wanted?: string): Promise<void> {
  const rows = await missingRows(wanted);
  if (rows.length === 0) return;
  await startRun('list', async (run) => {
    const refused: string[] = [];
    let hasLoaded = false;
    await run.each('Loading buildings', rows, async (row) => {
      try {
        await run.store(await BUILDINGS.load(row, run));
        hasLoaded = true;
      } catch (error) {
        // After a timeout, or without a network, the building may still come.
        const isRefused = error instanceof LoadFailure && REFUSALS.includes(error.reason);
        if (isRefused) refused.push(row.id);
        throw error;
      }
    });
    // `each` fails if the server answers nothing at all: so these buildings alone are refused.
    await run.store(refused.map((id) => [getBuildingTag(id), (stored) => stored ?? NONE]));
    if (hasLoaded) await cacheLists(run);
  });
}

const REFUSALS: readonly Reason[] = ['refused', 'unreadable'];

/** Refused buildings are read again by the next load, or when the user opens a record there. */
async function missingRows(wanted: string | undefined): Promise<readonly Row[]> {
  // The list has a change code only once all its buildings are stored.
  if (wanted === undefined && (await BUILDINGS.code())) return [];
  const rows = await BUILDINGS.read();
  const parts = await getKVs(rows.map(({ id }) => partsKey(id)));
  const lacking = rows.filter((_, index) => !parts[index]);
  const kept = await getKVs(lacking.map(({ id }) => getBuildingTag(id)));
  const due = lacking.filter(({ id }, index) => !kept[index] || id === wanted);
  if (wanted === undefined || due.some(({ id }) => id === wanted)) return due;
  return [...due, { id: wanted, code: '' }];
}
