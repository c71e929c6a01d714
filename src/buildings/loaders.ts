/**
 * Keeps the user's buildings on the device: only changed records are read, and the summaries are
 * built anew when there were any. Whatever belongs to a building goes when the user no longer has it.
 */
import { id, list, record, type Fields } from '../core/text/decode.ts';
import { getReadReq } from '../core/requests/builders.ts';
import { getCodes } from '../core/store/codes.ts';
import { getKVs } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import {
  loadChanged,
  readList,
  readStored,
  type Collection,
  type Fresh,
  type Row,
} from '../sync/engine/delta.ts';
import type { Run } from '../sync/engine/run.ts';
import { getBuildingTag, getSummaryTag, SUMMARIES, type SummaryType } from './buildings.ts';

const FIELDS = ['buildingName', ...new Set(Object.values(SUMMARIES).flat())];

function pick(building: Fields, fields: readonly string[]): Fields {
  return Object.fromEntries(fields.map((field) => [field, building[field]]));
}

/** Where the fields are kept a second time, so that no summary needs the whole record. */
const partsKey = (buildingId: string) => getBuildingTag(buildingId, 'summary');

type KeysOf = (buildingId: string) => readonly string[];
const belongings: KeysOf[] = [];

/** Modules name here what they keep for a building; it goes with the building. */
export function registerBelongings(keysOf: KeysOf): void {
  belongings.push(keysOf);
}

const asked = new WeakMap<Run, Promise<Fresh<Row>>>();

/** The user's buildings with their change codes, asked for once in a run. */
export function buildingUpdates(run: Run): Promise<Fresh<Row>> {
  const updates =
    asked.get(run) ??
    readList(
      run,
      getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetBuildingUpdates', exclude_tenants: 1 }),
      'Buildings Update.',
      buildingsOf(run),
    );
  asked.set(run, updates);
  return updates;
}

export async function loadBuildings(run: Run): Promise<void> {
  run.progress('Checking for buildings updates.');
  await buildingUpdates(run);
}

export async function loadBuilding(run: Run): Promise<void> {
  await loadChanged(run, await buildingUpdates(run), buildingsOf(run));
}

function buildingsOf(run: Run): Collection<Row> {
  const key = `GetBuildingUpdates${run.session.id}`;
  return {
    key,
    code: async () => (await getCodes([key]))[0],
    keep: (reply, code) => [[key, reply, code]],
    doing: 'Loading building',
    decodeRow: (row) => ({
      id: id(record(row)['buildingId']),
      code: id(record(row)['hashCode']),
    }),
    // Every user has a building.
    isComplete: ({ rows }) => rows.length > 0,
    recordKey: (buildingId) => getBuildingTag(buildingId),
    async load(row) {
      const { text, value: building } = await run.read(
        getReadReq({
          qorBT: 'OB',
          json: 'T',
          subTT: 'GetBuildingList',
          showequip: 0,
          ids_only: 0,
          exclude_tenants: 1,
          id_site: row.id,
        }),
        `Building info for ${row.id}`,
        ({ data }) => list(data, record)[0],
      );
      return [
        [getBuildingTag(row.id), text, row.code],
        [partsKey(row.id), JSON.stringify(pick(building, FIELDS))],
      ];
    },
    keysOf: (row) => [
      getBuildingTag(row.id),
      partsKey(row.id),
      ...belongings.flatMap((keysOf) => keysOf(row.id)),
    ],
  };
}

/** The names come last: they tell that a user's buildings are all there. */
const ORDER = (Object.keys(SUMMARIES) as SummaryType[]).reverse();

export async function cacheLists(run: Run): Promise<void> {
  const source = buildingsOf(run);
  const [code, built] = await getCodes([source.key, getSummaryTag('names')]);
  if (!code || (code === built && !run.anew)) return;

  run.progress('Organizing your records');
  const { rows: buildings } = (await readStored(source))!;
  const texts = await getKVs(buildings.map(({ id }) => partsKey(id)));
  const parts = texts.map((text) => record(decodeJSON(text)));
  for (const type of ORDER) {
    const fields = ['buildingName', ...SUMMARIES[type]];
    const rows = buildings.map(({ id }, place) => ({
      buildingId: id,
      ...pick(parts[place]!, fields),
    }));
    await run.store([[getSummaryTag(type), JSON.stringify(rows), code]]);
  }
}
