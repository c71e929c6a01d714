/** Brings impairments to the device, always all of them, and their types with those who have to be told. */
import type { Rebaser } from '../core/queue/sending/rebase.ts';
import { getReadReq } from '../core/requests/builders.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { list, record } from '../core/text/decode.ts';
import { listWithRecords, type RowWithRecord } from '../records/cache/with-records.ts';
import { rebaserOf } from '../records/rebaser.ts';
import { keepFresh, renewList } from '../sync/engine/fresh.ts';
import { loadList, type ListSource } from '../sync/engine/lists.ts';
import { readRawList } from '../sync/engine/empty-lists.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { decodeImpairment, decodeRow, type Impairment, type ImpairmentRow } from './impairment.ts';
import { impairments, impairmentsList, impairmentTypes } from './repository.ts';
import { isWhole } from './types.ts';
import { mergeExtension } from './full-parameters.ts';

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

/** The server gives none by itself. */
export const rebaser: Rebaser = {
  ...rebaserOf(impairments, getImpairments, ({ impairmentData }) =>
    list(impairmentData, decodeImpairment),
  ),
  merge: mergeExtension,
};

export async function loadImpairmentTypes(run: Run): Promise<void> {
  run.progress('Loading your Impairment Types');
  const request = getReadReq({ qorBT: 'OB', json: 'T', subTT: 'getImpairmentTypes' });
  const { key } = impairmentTypes;
  const rowsIn = 'impairmentTypeData';
  const sent = await readRawList(run, { key, request, subject: 'Impairment Types.', rowsIn });
  if (!sent) return;
  const fresh = record(decodeJSON(sent.text));
  const hasCome = (name: string) => list(fresh[name], () => true).length > 0;
  const lacking = ['notificationProfileData', 'bldgData'].filter((name) => !hasCome(name));
  // Who has to be told stays known.
  const keep = (stored: string | undefined) => {
    const before = record(decodeJSON(stored));
    const left = Object.fromEntries(lacking.map((name) => [name, before[name]]));
    return JSON.stringify({ ...fresh, ...left });
  };
  await run.store([[key, keep]]);
}

/** The next refresh may be a day away: where nobody knows whom to tell, the types come with the first network. */
export async function bringTypes(signal: AbortSignal): Promise<void> {
  const bring = async () => {
    const types = await impairmentTypes.read();
    if (types && isWhole(types)) return;
    await renewList(impairmentTypes.key, loadImpairmentTypes, { isStored: false });
  };
  await keepFresh(bring, signal, () => false);
}

export function renewImpairments(): Promise<void> {
  return renewList(impairmentsList.key, loadImpairments);
}

/** Undefined when it is no longer among the user's. */
export async function renewImpairment(id: string): Promise<Impairment | undefined> {
  await renewImpairments();
  return impairments.read(id);
}

export async function reloadImpairments(signal: AbortSignal, watcher: Watcher): Promise<void> {
  await startRun('reload', loadImpairments, { signal, watcher });
}
