/** Loads equipment: all of a building, or single records. */
import { locationCodes } from '../buildings/locations/location-codes.ts';
import { CONST } from '../core/constants.ts';
import { sessionLives } from '../core/queue/access.ts';
import { getReadReq, type Parameters, type RequestProps } from '../core/requests/builders.ts';
import { RequestFailure } from '../core/requests/failure.ts';
import type { Reply } from '../core/requests/reply.ts';
import { unlessOvertaken } from '../core/reads/reads.ts';
import { id, isList, list, record, type Fields } from '../core/text/decode.ts';
import { renewerOf } from '../records/cache/single-record.ts';
import { rebaserOf } from '../records/rebaser.ts';
import { equipmentReference, isPlaceholder, referenceParameters } from '../records/reference.ts';
import { quietly } from '../sync/engine/failure.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { listIn, readRawList, shouldStoreList } from '../sync/engine/empty-lists.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { decodeEquipment, rowOf, type Equipment, type EquipmentRow } from './equipment.ts';
import { layouts } from './fields/layout.ts';
import { allEquipment, equipmentCodes, equipmentIn, equipmentKey } from './repository.ts';

/** How many records are stored in one transaction. Between two of them, the screen can be drawn. */
const BATCH = 50;

export const equipmentRequest = (parameters: Parameters) =>
  getReadReq({ qorBT: 'OB', json: 'T', ...parameters });

async function loadEquipment(run: Run, buildingId: string): Promise<void> {
  run.progress('Loading equipment');
  const { value } = await run.read(
    equipmentRequest({ subTT: 'GetEquipmentByBuildingId', id_site: buildingId }),
    'Equipment.',
    (fields) => {
      const sent = listIn(fields, 'equipmentData');
      if (!sent) return undefined;
      const { rows: groups } = sent;
      return { rows: groups && machinesOf(groups), omitted: omittedCategories(groups ?? []) };
    },
  );
  const { rows, keep, keepList } = equipmentIn(buildingId);
  const hasRows = async () => (await rows.ids()).length > 0;
  const sent = { rows: value.rows, sign: '' };
  if (!(await shouldStoreList(run, sent, { hasRows, unsigned: rows.key }))) return;
  const records = value.rows ?? [];
  const found: EquipmentRow[] = [];
  for (let from = 0; from < records.length; from += BATCH) {
    const part = records.slice(from, from + BATCH).map(decodeEquipment);
    found.push(...part.map(rowOf));
    await run.store(
      ...part.map((one) => unlessOvertaken(equipmentKey(one.id), run.asked, keep(one))),
    );
    run.progress('Loading equipment', found.length, records.length);
  }
  const isOmitted = ({ serviceRequestId, categoryId }: EquipmentRow) =>
    !isPlaceholder(serviceRequestId) && value.omitted.has(categoryId);
  const kept = ((await rows.read()) ?? []).filter(isOmitted);
  // If a record has changed its category, both have a row: the last one counts.
  const all = [...kept, ...found];
  const fresh = {
    rows: all.map((row) => ({ id: row.serviceRequestId, code: '' })),
    reply: JSON.stringify({ data: all }),
    code: '',
    timestamp: '',
  };
  await run.store(...(await keepList(rows, fresh)));
}

/** The records of all groups. One without a category has that of its group. */
function machinesOf(groups: readonly unknown[]): Fields[] {
  return list(groups, record).flatMap(({ categoryId, categoryName, equipment }) =>
    list(equipment, (one) => ({ categoryId, categoryName, ...record(one) })),
  );
}

/** The categories for which the server has sent no list: their stored equipment stays. */
function omittedCategories(groups: readonly unknown[]): ReadonlySet<string> {
  const omitted = list(groups, record).filter(({ equipment }) => !isList(equipment));
  return new Set(omitted.map(({ categoryId }) => id(categoryId)));
}

/** Loads all equipment of a building, even if it was loaded a moment ago. */
export function downloadEquipment(
  buildingId: string,
  options: { signal?: AbortSignal; watcher?: Watcher } = {},
): Promise<void> {
  return startRun('list', (run) => loadEquipment(run, buildingId), options);
}

/** Loads the equipment of a building, if that is due. If it fails, the stored equipment stays. */
export async function renewBuildingEquipment(buildingId: string): Promise<void> {
  const { rows } = equipmentIn(buildingId);
  await quietly(renewList(rows.key, (run) => loadEquipment(run, buildingId)));
}

/** Reads records from the server and stores them, so that they open without a network from then on. */
export function findEquipment(
  request: RequestProps,
  signal?: AbortSignal,
): Promise<readonly Equipment[]> {
  return startRun(
    'record',
    async (run) => {
      const found = await readEquipment(run, request);
      const kept = await Promise.all(
        found.map(async (one) =>
          unlessOvertaken(equipmentKey(one.id), run.asked, ...(await allEquipment.keepSingle(one))),
        ),
      );
      await run.store(...kept);
      return found;
    },
    signal ? { signal } : {},
  );
}

async function readEquipment(run: Run, request: RequestProps): Promise<readonly Equipment[]> {
  const reading = run.read(request, 'Equipment.', (fields) => {
    // The search by code sends them under another name.
    const name = 'equipment' in fields ? 'equipment' : 'equipmentData';
    const rows = listIn(fields, name)?.rows;
    return rows && list(rows, decodeEquipment);
  });
  return (await emptyIfRefused(reading)).filter(({ id }) => Number(id) !== 0);
}

/**
 * An empty list if the server refuses the request because it has none. It refuses requests of a dead session
 * in the same way, so that is checked first.
 */
export async function emptyIfRefused<T>(reading: Promise<Reply<T[]>>): Promise<T[]> {
  try {
    return (await reading).value;
  } catch (error) {
    const isRefused =
      error instanceof RequestFailure &&
      error.reason === 'refused' &&
      error.status === CONST.STATUS_OK;
    if (isRefused && (await sessionLives())) return [];
    throw error;
  }
}

/** A request about one piece of equipment, by its id or its placeholder. */
export const requestFor = (id: string, subTT: string): RequestProps =>
  equipmentRequest({
    subTT,
    ...(isPlaceholder(id) && { extMappings: 1 }),
    ...referenceParameters(equipmentReference(id)),
  });

export const getEquipmentById = (id: string) => requestFor(id, 'GetEquipmentById');

export const rebaser = rebaserOf(allEquipment, getEquipmentById, ({ equipmentData }) =>
  list(equipmentData, decodeEquipment),
);

/** Reads a record again. One that was created here gets its id in this way. */
export const renewEquipment = renewerOf(allEquipment, async (run, id, timeout) => {
  const found = await readEquipment(run, { ...getEquipmentById(id), timeout });
  return [found.find((one) => [one.id, one.externalMapping].includes(id))];
});

/** Reads the record with this store key again. Keys of another user, who has logged out, are ignored. */
export async function renewChanged(key: string): Promise<void> {
  const begin = equipmentKey('');
  if (key.startsWith(begin)) await findEquipment(getEquipmentById(key.slice(begin.length)));
}

/** Reads the lists of codes again, those on equipment and those on doors. */
export const renewCodes = () =>
  startRun('list', (run) => Promise.all([equipmentCodes.load(run), locationCodes.load(run)]));

/** The server accepts this only as a POST. */
export const getEquipmentByCode = (code: string): RequestProps => ({
  ...equipmentRequest({ subTT: 'SearchEquipmentByQrCode', qr_code: code, tz: Date.now() }),
  method: 'POST',
});

/** Reads the custom fields again, for the forms that are opened next. */
export const renewLayouts = () => quietly(renewList(layouts.key, loadUDFLayout, { always: true }));

export async function loadUDFLayout(run: Run): Promise<void> {
  run.progress('Loading user defined fields');
  const request = equipmentRequest({ subTT: 'GetPageLayoutList' });
  const { key } = layouts;
  const subject = 'User Defined Fields.';
  const sent = await readRawList(run, { key, request, subject, rowsIn: 'layoutData' });
  if (sent) await run.store([[key, sent.text]]);
}
