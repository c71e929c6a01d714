/** Brings equipment to the device: all of a building's, or single records that the user looks for. */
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
import { shouldStoreList, readRawList, rowsIn } from '../sync/engine/empty-lists.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { decodeEquipment, rowOf, type Equipment, type EquipmentRow } from './equipment.ts';
import { layouts } from './fields/layout.ts';
import { allEquipment, equipmentCodes, equipmentIn, equipmentKey } from './repository.ts';

/** Records that are stored at once: between two parts the screen has its turn. */
const PART = 50;

export const equipmentRequest = (parameters: Parameters) =>
  getReadReq({ qorBT: 'OB', json: 'T', ...parameters });

async function loadEquipment(run: Run, buildingId: string): Promise<void> {
  run.progress('Loading equipment');
  const { value } = await run.read(
    equipmentRequest({ subTT: 'GetEquipmentByBuildingId', id_site: buildingId }),
    'Equipment.',
    (fields) => {
      const groups = rowsIn(fields, 'equipmentData');
      if (groups === false) return undefined;
      return { rows: groups && machinesOf(groups), untold: untoldIn(groups ?? []) };
    },
  );
  const { rows, keep, keepList } = equipmentIn(buildingId);
  const hasRows = async () => (await rows.ids()).length > 0;
  const sent = { rows: value.rows, sign: '' };
  if (!(await shouldStoreList(run, sent, { hasRows, unsigned: rows.key }))) return;
  const records = value.rows ?? [];
  const found: EquipmentRow[] = [];
  for (let from = 0; from < records.length; from += PART) {
    const part = records.slice(from, from + PART).map(decodeEquipment);
    found.push(...part.map(rowOf));
    await run.store(
      ...part.map((one) => unlessOvertaken(equipmentKey(one.id), run.asked, keep(one))),
    );
    run.progress('Loading equipment', found.length, records.length);
  }
  const isUntold = ({ serviceRequestId, categoryId }: EquipmentRow) =>
    !isPlaceholder(serviceRequestId) && value.untold.has(categoryId);
  const untold = ((await rows.read()) ?? []).filter(isUntold);
  // Of one that has another category now the last row counts.
  const all = [...untold, ...found];
  const fresh = {
    rows: all.map((row) => ({ id: row.serviceRequestId, code: '' })),
    reply: JSON.stringify({ data: all }),
    code: '',
    timestamp: '',
  };
  await run.store(...(await keepList(rows, fresh)));
}

/** By category; each record says its own, or has that of its group. */
function machinesOf(groups: readonly unknown[]): Fields[] {
  return list(groups, record).flatMap(({ categoryId, categoryName, equipment }) =>
    list(equipment, (one) => ({ categoryId, categoryName, ...record(one) })),
  );
}

/** The categories of which the server has sent no list: what the device has of them stays. */
function untoldIn(groups: readonly unknown[]): ReadonlySet<string> {
  const untold = list(groups, record).filter(({ equipment }) => !isList(equipment));
  return new Set(untold.map(({ categoryId }) => id(categoryId)));
}

/** For a building whose equipment isn't on the device, or is to be read anew at any rate. */
export function downloadEquipment(
  buildingId: string,
  options: { signal?: AbortSignal; watcher?: Watcher } = {},
): Promise<void> {
  return startRun('list', (run) => loadEquipment(run, buildingId), options);
}

/** Brings a building's equipment, or renews it where that is due. What can't be had now stays as it is. */
export async function haveEquipment(buildingId: string): Promise<void> {
  const { rows } = equipmentIn(buildingId);
  await quietly(renewList(rows.key, (run) => loadEquipment(run, buildingId)));
}

/** Asks the server for records, and keeps what it gives: each opens without a network from then on. */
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
          unlessOvertaken(equipmentKey(one.id), run.asked, ...(await allEquipment.renew(one))),
        ),
      );
      await run.store(...kept);
      return found;
    },
    signal ? { signal } : {},
  );
}

async function readEquipment(run: Run, request: RequestProps): Promise<readonly Equipment[]> {
  const reading = run.read(
    request,
    'Equipment.',
    // The search by code has a name of its own for them.
    ({ equipmentData, equipment = equipmentData }) =>
      Array.isArray(equipment) ? list(equipment, decodeEquipment) : undefined,
  );
  return (await unlessNone(reading)).filter(({ id }) => Number(id) !== 0);
}

/** Where the server has none it may say no, as it does to a session that has ended. */
export async function unlessNone<T>(reading: Promise<Reply<T[]>>): Promise<T[]> {
  try {
    return (await reading).value;
  } catch (error) {
    const isNo =
      error instanceof RequestFailure &&
      error.reason === 'refused' &&
      error.status === CONST.STATUS_OK;
    if (isNo && (await sessionLives())) return [];
    throw error;
  }
}

/** Asks about one machine, which the server may know by its placeholder only. */
export const askAbout = (id: string, subTT: string): RequestProps =>
  equipmentRequest({
    subTT,
    ...(isPlaceholder(id) && { extMappings: 1 }),
    ...referenceParameters(equipmentReference(id)),
  });

export const getEquipmentById = (id: string) => askAbout(id, 'GetEquipmentById');

export const rebaser = rebaserOf(allEquipment, getEquipmentById, ({ equipmentData }) =>
  list(equipmentData, decodeEquipment),
);

/** Its number is read with all that was changed here. */
export const renewEquipment = renewerOf(allEquipment, async (run, id, timeout) => {
  const found = await readEquipment(run, { ...getEquipmentById(id), timeout });
  return [found.find((one) => [one.id, one.externalMapping].includes(id))];
});

/** Reads the machine that is stored under this key; that of a user who has left is no concern of the next one. */
export async function renewChanged(key: string): Promise<void> {
  const begin = equipmentKey('');
  if (key.startsWith(begin)) await findEquipment(getEquipmentById(key.slice(begin.length)));
}

/** Reads what the codes on machines and doors stand for. */
export const renewCodes = () =>
  startRun('list', (run) => Promise.all([equipmentCodes.load(run), locationCodes.load(run)]));

/** The server takes this only as a POST. */
export const getEquipmentByCode = (code: string): RequestProps => ({
  ...equipmentRequest({ subTT: 'SearchEquipmentByQrCode', qr_code: code, tz: Date.now() }),
  method: 'POST',
});

/** A form that opens later has the fields that its organization has now. */
export const renewLayouts = () => quietly(renewList(layouts.key, loadUDFLayout, { always: true }));

export async function loadUDFLayout(run: Run): Promise<void> {
  run.progress('Loading user defined fields');
  const request = equipmentRequest({ subTT: 'GetPageLayoutList' });
  const { key } = layouts;
  const subject = 'User Defined Fields.';
  const sent = await readRawList(run, { key, request, subject, rowsIn: 'layoutData' });
  if (sent) await run.store([[key, sent.text]]);
}
