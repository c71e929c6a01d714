/**
 * Buildings that the device lacks: a load could not get them, or the user has them only since. They are
 * read as soon as there is a network. Until the server has been asked nothing is known of them, and
 * nothing is to be decided as if they had said no.
 */
import { LoadFailure } from '../core/reads/failure.ts';
import type { Reason } from '../core/requests/failure.ts';
import { getKV, getKVs } from '../core/store/store.ts';
import { keepFresh } from '../sync/engine/fresh.ts';
import type { Row } from '../sync/engine/lists.ts';
import { startRun } from '../sync/engine/run.ts';
import { getBuilding, getBuildingTag } from './buildings.ts';
import { BUILDINGS, cacheLists, partsKey } from './loaders.ts';

/** Kept in the place of a building that the server can't give. */
const NONE = '{}';

/** Whether the server has still to be asked for the building. */
export async function isAwaited(buildingId: string): Promise<boolean> {
  return Number(buildingId) !== 0 && !(await getKV(getBuildingTag(buildingId)));
}

/** Gets what is missing now and whenever the network is back, until the signal ends. */
export function bringBuildings(signal: AbortSignal): Promise<void> {
  return keepFresh(
    () => inTurn(readMissing),
    signal,
    () => false,
  );
}

/** The same while a record of this building is open, which may be in no list yet. */
export function bringBuilding(buildingId: string, signal: AbortSignal): Promise<void> {
  async function read(): Promise<void> {
    if (!(await getBuilding(buildingId))) await readMissing(buildingId);
  }
  return keepFresh(
    () => inTurn(read),
    signal,
    () => false,
  );
}

let last: Promise<unknown> = Promise.resolve();

/** What one has brought, the next doesn't read again. */
function inTurn(read: () => Promise<void>): Promise<void> {
  const done = last.then(read);
  last = done.catch(() => {});
  return done;
}

async function readMissing(wanted?: string): Promise<void> {
  const rows = await missingRows(wanted);
  if (rows.length === 0) return;
  await startRun('list', async (run) => {
    const refused: string[] = [];
    let hasCome = false;
    await run.each('Loading buildings', rows, async (row) => {
      try {
        await run.store(await BUILDINGS.load(row, run));
        hasCome = true;
      } catch (error) {
        // One that takes too long, or whose network is gone, may still come.
        const isNo = error instanceof LoadFailure && NOES.includes(error.reason);
        if (isNo) refused.push(row.id);
        throw error;
      }
    });
    // The server gives other things: it has answered for these.
    await run.store(refused.map((id) => [getBuildingTag(id), (stored) => stored ?? NONE]));
    if (hasCome) await cacheLists(run);
  });
}

const NOES: readonly Reason[] = ['refused', 'unreadable'];

/** Those that the server has refused are asked for again by whoever opens a record there, and by the next load. */
async function missingRows(wanted: string | undefined): Promise<readonly Row[]> {
  // The list has its code only once all of them are there.
  if (wanted === undefined && (await BUILDINGS.code())) return [];
  const rows = await BUILDINGS.read();
  const parts = await getKVs(rows.map(({ id }) => partsKey(id)));
  const lacking = rows.filter((_, index) => !parts[index]);
  const kept = await getKVs(lacking.map(({ id }) => getBuildingTag(id)));
  const due = lacking.filter(({ id }, index) => !kept[index] || id === wanted);
  if (wanted === undefined || due.some(({ id }) => id === wanted)) return due;
  return [...due, { id: wanted, code: '' }];
}
