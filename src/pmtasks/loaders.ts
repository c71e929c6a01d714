/** Reads PM tasks from the server, for loads and screens: lists, and single tasks. */
import type { Rebaser } from '../core/queue/sending/rebase.ts';
import { encode, getReadReq, type Parameters } from '../core/requests/builders.ts';
import type { StoreOps } from '../core/store/store.ts';
import { readRecord, singleRecords } from '../records/cache/single-record.ts';
import {
  listWithRecords,
  rowsWithRecords,
  type RowWithRecord,
} from '../records/cache/with-records.ts';
import type { Source } from '../records/list/filters.ts';
import { lookUp } from '../records/list/look-up.ts';
import { serviceRequestRebaser } from '../records/rebaser.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { loadChanged, loadList, type Fresh, type ListSource } from '../sync/engine/load-list.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { decodePMTask, decodeRow, type PMTaskRow } from './pm-task.ts';
import { extrasKey, foundPMTasks, myPMTasks, pmTasks } from './repository.ts';
import { lacksSteps } from './rebasing.ts';

const DECODERS = { decode: decodePMTask, decodeRow };
const WORDS = {
  subject: 'Preventive Maintenance Tasks.',
  doing: 'Loading your PM',
};

const WITH_EQUIPMENT = { showequip: 1, qorBT: 'OB', json: 'T' };
const TASK_LIST = { ...WITH_EQUIPMENT, QORSrch: 'none', subTT: 'TaskList' };

const KEPT = listWithRecords(pmTasks, myPMTasks, DECODERS);
const MINE: ListSource<RowWithRecord<PMTaskRow>> = {
  ...WORDS,
  ...KEPT,
  request: () => getReadReq(TASK_LIST),
  keep: async (fresh) => [...(await KEPT.keep(fresh)), extras(myPMTasks.key, fresh)],
  seen: ({ timestamp }, missing) => upToDate('pms', timestamp, missing),
};

export const loadPMs = (run: Run) => loadList(run, MINE);

function extras(listKey: string, { extras: equipment }: Fresh<RowWithRecord<PMTaskRow>>): StoreOps {
  return [[extrasKey(listKey), JSON.stringify(equipment)]];
}

/** Looks up tasks on the server by these parameters. The results are stored for this list. */
export function lookUpPMTasks(
  list: keyof typeof foundPMTasks,
  parameters: Parameters,
): Source<PMTaskRow> {
  const found = foundPMTasks[list];
  const lookup = encode(parameters);
  const source: ListSource<RowWithRecord<PMTaskRow>> = {
    ...WORDS,
    ...rowsWithRecords(pmTasks, DECODERS),
    rows: found,
    request: () => getReadReq({ ...WITH_EQUIPMENT, srchBldg: 0, ...parameters }, 'OBMBPM'),
    code: async () => undefined,
    async keep(fresh) {
      const rows = fresh.rows.map(({ row }) => row);
      return [...(await pmTasks.keepFound(found, lookup, rows)), extras(found.key, fresh)];
    },
  };
  return lookUp({
    ...source,
    found,
    lookup,
    store: (run, fresh) => loadChanged(run, fresh, source),
  });
}

/** Loads the user's own tasks again if that is due. */
export function renewMyPMTasks(): Promise<void> {
  return renewList(myPMTasks.key, loadPMs);
}

/** Reads all of the user's own tasks again, even those that haven't changed. */
export async function reloadPMTasks(signal: AbortSignal, watcher: Watcher): Promise<void> {
  await startRun('reload', loadPMs, { signal, watcher });
}

const ofRecord = serviceRequestRebaser(pmTasks, TASK_LIST);

export const rebaser: Rebaser = {
  ...ofRecord,
  isMissing: (reply, id, base) => ofRecord.isMissing!(reply, id, base) || lacksSteps(reply, base),
};

export const { renew: updateSinglePM, find: findPMTask } = singleRecords(
  pmTasks,
  async (run, id, timeout) => {
    const [task] = await readRecord(run, id, {
      parameters: TASK_LIST,
      decode: decodePMTask,
      subject: 'PM Task',
      timeout,
    });
    // Without the reply's text: the task is stored as it is stored from a list.
    return [task];
  },
);
