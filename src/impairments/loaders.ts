/** Loads impairments, and their types with the key contacts. The server always sends all impairments. */
import { getReadReq } from '../core/requests/builders.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { list, record } from '../core/text/decode.ts';
import { listWithRecords, type RowWithRecord } from '../records/cache/with-records.ts';
import { rebaserOf } from '../records/rebaser.ts';
import { keepFresh, renewList } from '../sync/engine/fresh.ts';
import { loadList, type ListSource } from '../sync/engine/load-list.ts';
import { readRawList } from '../sync/engine/empty-lists.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { decodeImpairment, decodeRow, type Impairment, type ImpairmentRow } from './impairment.ts';
import { impairments, impairmentsList, impairmentTypes } from './repository.ts';
import { areContactsKnown } from './types.ts';

const getImpairments = () => getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetImpairment' });

const ALL: ListSource<RowWithRecord<ImpairmentRow>> = {
  ...listWithRecords(impairments, impairmentsList, { decode: decodeImpairment, decodeRow }),
  rowsIn: 'impairmentData',
  subject: 'Impairments.',
  doing: 'Loading Impairment',
  request: getImpairments,
  seen: ({ timestamp }, missing) => upToDate('impairments', timestamp, missing),
};

export const loadImpairments = (run: Run) => loadList(run, ALL);

/** Reads all impairments, since the server doesn't send single ones. */
export const rebaser = rebaserOf(impairments, getImpairments, ({ impairmentData }) =>
  list(impairmentData, decodeImpairment),
);

export async function loadImpairmentTypes(run: Run): Promise<void> {
  run.progress('Loading your Impairment Types');
  const request = getReadReq({ qorBT: 'OB', json: 'T', subTT: 'getImpairmentTypes' });
  const { key } = impairmentTypes;
  const rowsIn = 'impairmentTypeData';
  const sent = await readRawList(run, { key, request, subject: 'Impairment Types.', rowsIn });
  if (!sent) return;
  const fresh = record(decodeJSON(sent.text));
  const wasSent = (name: string) => list(fresh[name], () => true).length > 0;
  const lacking = ['notificationProfileData', 'bldgData'].filter((name) => !wasSent(name));
  // Parts that were not sent keep their stored values: otherwise nobody would know whom to notify.
  const keep = (stored: string | undefined) => {
    const before = record(decodeJSON(stored));
    const kept = Object.fromEntries(lacking.map((name) => [name, before[name]]));
    return JSON.stringify({ ...fresh, ...kept });
  };
  await run.store([[key, keep]]);
}

/**
 * Loads the types as soon as there is a network, if it isn't known whom to notify. The next refresh may be a
 * day away.
 */
export async function loadMissingTypes(signal: AbortSignal): Promise<void> {
  const load = async () => {
    const types = await impairmentTypes.read();
    if (types && areContactsKnown(types)) return;
    await renewList(impairmentTypes.key, loadImpairmentTypes, { isStored: false });
  };
  await keepFresh(load, signal, () => false);
}

export function renewImpairments(): Promise<void> {
  return renewList(impairmentsList.key, loadImpairments);
}

/** Undefined if the user may no longer see it. */
export async function renewImpairment(id: string): Promise<Impairment | undefined> {
  await renewImpairments();
  return impairments.read(id);
}

export async function reloadImpairments(signal: AbortSignal, watcher: Watcher): Promise<void> {
  await startRun('reload', loadImpairments, { signal, watcher });
}
