/**
 * Keeps the user's buildings on the device: only changed records are read, and the summaries are
 * built anew when there were any. Whatever belongs to a building goes when the user no longer has it.
 */
import { CONST } from '../core/constants.ts';
import { getBuildingUpdates, getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { getChangeCodes } from '../core/store/change-codes.ts';
import { getKVs } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { id, list, record, type Fields } from '../core/text/decode.ts';
import { keptList, type KeptSource, type KeysOf } from '../sync/engine/kept-list.ts';
import { loadChanged, readList, type Fresh, type Row } from '../sync/engine/lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { getBuildingTag, getSummaryTag, SUMMARIES, type SummaryType } from './buildings.ts';

const FIELDS = ['buildingName', ...new Set(Object.values(SUMMARIES).flat())];

function pick(building: Fields, fields: readonly string[]): Fields {
  return Object.fromEntries(fields.map((field) => [field, building[field]]));
}

/** Where the fields are kept a second time, so that no summary needs the whole record. */
export const partsKey = (buildingId: string) => getBuildingTag(buildingId, 'summary');

const belongings: KeysOf[] = [];

/** Modules name here what they keep for a building; it goes with the building. */
export function registerBelongings(keysOf: KeysOf): void {
  belongings.push(keysOf);
}

/** What every list of buildings says of one. */
export function decodeBuildingCode(row: unknown): Row {
  return { id: id(record(row)['buildingId']), code: id(record(row)['hashCode']) };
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
  // Every user has a building.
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

/** By the signal of the run, which all that it loads have in common. */
const asked = new WeakMap<AbortSignal, Promise<Fresh<Row>>>();

/** The user's buildings with their change codes, asked for once in a run. */
export function buildingUpdates(run: Run): Promise<Fresh<Row>> {
  const updates = asked.get(run.signal) ?? readList(run, BUILDINGS);
  asked.set(run.signal, updates);
  return updates;
}

/** The ids of the user's buildings, as the run has heard of them, or else as they were stored last. */
export async function buildingIds(run: Run): Promise<readonly string[]> {
  const updates = await asked.get(run.signal);
  return updates ? updates.rows.map((row) => row.id) : kept.rows.ids();
}

export async function loadBuildings(run: Run): Promise<void> {
  run.progress('Checking for buildings updates.');
  await buildingUpdates(run);
}

export async function loadBuilding(run: Run): Promise<void> {
  await loadChanged(run, await buildingUpdates(run), BUILDINGS);
}

/** The names come last: they tell that a user's buildings are all there. */
const ORDER = (Object.keys(SUMMARIES) as SummaryType[]).reverse();

export async function cacheLists(run: Run): Promise<void> {
  const [code = '', built] = await getChangeCodes([listKey(), getSummaryTag('names')]);
  if (code === built && !run.anew) return;

  run.progress('Organizing your records');
  // In the organization's order.
  const ids = (await kept.read()).map((row) => row.id);
  const texts = await getKVs(ids.map(partsKey));
  // One that the server could not give comes with a later load.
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
