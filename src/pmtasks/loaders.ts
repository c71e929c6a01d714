/** Brings PM tasks to the device, for the loads and for the screens alike: lists, and one by itself. */
import { encode, getReadReq, type Parameters } from '../core/requests/builders.ts';
import type { Steps } from '../core/store/store.ts';
import { readRecord, singleRecords } from '../records/cache/single-record.ts';
import { wholeRecords, type WholeRow } from '../records/cache/whole-list.ts';
import { renewList } from '../sync/engine/fresh.ts';
import {
  loadChanged,
  loadList,
  readList,
  type Fresh,
  type ListSource,
} from '../sync/engine/lists.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { decodePMTask, decodeRow, type PMTaskRow } from './pm-task.ts';
import { answers, extrasKey, myPMTasks, pmTasks } from './repository.ts';

const WHOLE = {
  ...wholeRecords(pmTasks, { decode: decodePMTask, decodeRow }),
  subject: 'Preventive Maintenance Tasks.',
  doing: 'Loading your PM',
};

const WITH_EQUIPMENT = { showequip: 1, qorBT: 'OB', json: 'T' };
const TASK_LIST = { ...WITH_EQUIPMENT, QORSrch: 'none', subTT: 'TaskList' };

const MINE: ListSource<WholeRow<PMTaskRow>> = {
  ...WHOLE,
  request: () => getReadReq(TASK_LIST),
  code: () => myPMTasks.code(),
  async keep(fresh) {
    const { rows, code } = fresh;
    const reply = JSON.stringify({ data: rows.map(({ row }) => row) });
    const kept = await pmTasks.keepList(myPMTasks, { rows, code, reply });
    return [...kept, extras(myPMTasks.key, fresh)];
  },
  seen: ({ timestamp }, missing) => upToDate('pms', timestamp, missing),
};

export const loadPMs = (run: Run) => loadList(run, MINE);

function extras(listKey: string, { extras: equipment }: Fresh<WholeRow<PMTaskRow>>): Steps {
  return [[extrasKey(listKey), JSON.stringify(equipment)]];
}

export type AnswerName = keyof typeof answers;

/** What the user wants to see: the kind of list, and the parameters that tell the server so. */
export interface Question {
  readonly list: AnswerName;
  readonly parameters: Parameters;
}

/** As the answer is kept under. */
export const questionText = ({ parameters }: Question) => encode(parameters);

function answerTo(question: Question): ListSource<WholeRow<PMTaskRow>> {
  const answer = answers[question.list];
  const asked = questionText(question);
  return {
    ...WHOLE,
    request: () => getReadReq({ ...WITH_EQUIPMENT, srchBldg: 0, ...question.parameters }, 'OBMBPM'),
    code: () => answer.code(asked),
    async keep(fresh) {
      const rows = fresh.rows.map(({ row }) => row);
      const kept = await pmTasks.keepAnswer(answer, asked, { rows, code: fresh.code });
      return [...kept, extras(answer.key, fresh)];
    },
  };
}

/** Renews the user's own tasks while they look at them, where that is due. */
export function renewMyPMTasks(): Promise<void> {
  return renewList(myPMTasks.key, loadPMs);
}

/** What was asked last, by the list that keeps the answer. */
const latest = new Map<string, string>();

/** The same for an answer; one that the device doesn't have is always due, unless the user has asked on. */
export async function renewAnswer(question: Question, isAskedFor = false): Promise<void> {
  const answer = answers[question.list];
  const asked = questionText(question);
  latest.set(answer.key, asked);
  const isMissing = (await answer.to(asked).read()) === undefined;
  async function read(run: Run): Promise<void> {
    const source = answerTo(question);
    const fresh = await readList(run, source);
    if (latest.get(answer.key) === asked) await loadChanged(run, fresh, source);
  }
  await renewList(`${answer.key} ${asked}`, read, {
    isStored: true,
    isAskedFor: isMissing || isAskedFor,
  });
}

/** Reads all of the user's own tasks anew, whatever is stored of them. */
export async function reloadPMTasks(signal: AbortSignal, watcher: Watcher): Promise<void> {
  await startRun('reload', loadPMs, { signal, watcher });
}

export const { renew: updateSinglePM, find: findPMTask } = singleRecords(
  pmTasks,
  async (run, id) => {
    const [task] = await readRecord(run, id, {
      parameters: TASK_LIST,
      decode: decodePMTask,
      subject: 'PM Task',
    });
    // It is kept as its list keeps it, not as this reply has it.
    return [task];
  },
);
