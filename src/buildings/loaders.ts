/**
 * Loads the user's buildings. Only changed records are read, and the summaries are built again if there were
 * any. A building that the user no longer has is removed with all that belongs to it.
 */
import { CONST } from '../core/constants.ts';
import { getBuildingUpdates, getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { getChangeCodes } from '../core/store/change-codes.ts';
import { getKVs } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { changeCode, id, list, record, type Fields } from '../core/text/decode.ts';
import { keptList, type KeptSource, type KeysOf } from '../sync/engine/kept-list.ts';
import { loadChanged, readList, type Fresh, type Row } from '../sync/engine/load-list.ts';
import type { Run } from '../sync/engine/run.ts';
import { getBuildingTag, getSummaryTag, SUMMARIES, type SummaryType } from './buildings.ts';

const FIELDS = ['buildingName', ...new Set(Object.values(SUMMARIES).flat())];

function pick(building: Fields, fields: readonly string[]): Fields {
  return Object.fromEntries(fields.map((field) => [field, building[field]]));
}

/**
 * The key of a building's fields for summaries. They are stored separately, so that no full record has to be
 * read to build one.
 */
export const partsKey = (buildingId: string) => getBuildingTag(buildingId, 'summary');

const belongings: KeysOf[] = [];

/** Modules register here what they store for a building: it is removed together with that. */
export function registerBelongings(keysOf: KeysOf): void {
  belongings.push(keysOf);
}

/** The row of a building, in all lists of them. */
export function decodeBuildingCode(row: unknown): Row {
  return { id: id(record(row)['buildingId']), code: changeCode(record(row)['hashCode']) };
}

const listKey = () => `GetBuildingUpdates${getPMO().id}`;

const kept = keptList(listKey, decodeBuildingCode, async (buildingId) => {
  const others = await Promise.all(belongings.map((keysOf) => keysOf(buildingId)));
  return [getBuildingTag(buildingId), partsKey(buildingId), ...others.flat()];
});

export const BUILDINGS: KeptSource<Row> = {
  ...kept,
  request: getBuildingUpdates,
  subject: 'Buildings Update.',
  doing: 'Loading building',
  // Every user has a building: an empty list is an error.
  isNeeded: true,
  recordKey: (buildingId) => getBuildingTag(buildingId),
  async load(row, run) {
    const { text, value: building } = await run.read(
      {
        ...getReadReq({
          qorBT: 'OB',
          json: 'T',
          subTT: 'GetBuildingList',
          showequip: 0,
          ids_only: 0,
          exclude_tenants: 1,
          id_site: row.id,
        }),
        timeout: CONST.HALF_MINUTE,
      },
      `Building info for ${row.id}`,
      ({ data }) => list(data, record)[0],
    );
    return [
      [getBuildingTag(row.id), text, row.code],
      [partsKey(row.id), JSON.stringify(pick(building, FIELDS))],
    ];
  },
};

/** The list that each run has read, by the signal of the run, which its loaders share. */
const listsOfRuns = new WeakMap<AbortSignal, Promise<Fresh<Row>>>();

/** The user's buildings with their change codes. They are read once in each run. */
export function buildingUpdates(run: Run): Promise<Fresh<Row>> {
  const updates = listsOfRuns.get(run.signal) ?? readList(run, BUILDINGS);
  listsOfRuns.set(run.signal, updates);
  return updates;
}

/** The ids of the user's buildings: as this run has read them, or else as they are stored. */
export async function buildingIds(run: Run): Promise<readonly string[]> {
  const updates = await listsOfRuns.get(run.signal);
  return updates ? updates.rows.map((row) => row.id) : kept.rows.ids();
}

export async function loadBuildings(run: Run): Promise<void> {
  run.progress('Checking for buildings updates.');
  await buildingUpdates(run);
}

export async function loadBuilding(run: Run): Promise<void> {
  await loadChanged(run, await buildingUpdates(run), BUILDINGS);
}

/** The names are stored last: once they are there, all buildings are. */
const ORDER = (Object.keys(SUMMARIES) as SummaryType[]).reverse();

export async function cacheLists(run: Run): Promise<void> {
  const [code = '', built] = await getChangeCodes([listKey(), getSummaryTag('names')]);
  if (code === built && !run.anew) return;

  run.progress('Organizing your records');
  // The order is the organization's.
  const ids = (await kept.read()).map((row) => row.id);
  const texts = await getKVs(ids.map(partsKey));
  // A building that couldn't be loaded is left out until a later load.
  const buildings = ids.flatMap((buildingId, index) => {
    const parts = decodeJSON(texts[index]);
    return parts ? { buildingId, ...record(parts) } : [];
  });
  for (const type of ORDER) {
    const fields = ['buildingId', 'buildingName', ...SUMMARIES[type]];
    const rows = buildings.map((building) => pick(building, fields));
    await run.store([[getSummaryTag(type), JSON.stringify(rows), code]]);
  }
}
