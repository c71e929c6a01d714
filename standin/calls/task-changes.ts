/** What can be done with any kind of task. Each action changes it and adds a line to its history. */
import { termsOf } from '../data/charges.ts';
import { nextCode, type Data } from '../data/data.ts';
import type { Matter, Party, Status, Task } from '../data/records.ts';
import { addDocument } from './documents.ts';
import { useMaterial } from './material.ts';
import { sendMessage } from './messages.ts';
import { refuse, type Asked } from './route.ts';
import { sentId } from './wire.ts';

/**
 * Changes the record, and answers the line for its history and who was notified. Undefined if the change
 * makes no sense.
 */
export type Action<T extends Matter> = (
  task: T,
  asked: Asked,
) => string | readonly [details: string, notifications: string] | undefined;

/** What can be done with tasks and incidents alike. */
export const MATTER_ACTIONS = {
  // If `addDocument` gives nothing, that passes on as undefined and `change` refuses. A signature
  // puts its notes in the history.
  AddDocument(matter, asked) {
    const document = addDocument(matter, asked);
    return document && (document.kind === 'signature' ? document.notes : 'Photo added');
  },
  submitSendMessage: sendMessage,
} as const satisfies Record<string, Action<Matter>>;

/**
 * Typed with `satisfies`, so each action is checked against `Action` while the exact keys stay
 * known.
 */
export const TASK_ACTIONS = {
  ...MATTER_ACTIONS,
  submitComment(task, { parameters }) {
    takeStatus(task, parameters);
    return `Comment ${quote(parameters.get('comment'))}`;
  },
  // Adds to the hours already on the task, so sending the same request twice counts them twice.
  submitHours(task, { parameters }) {
    takeStatus(task, parameters);
    task.hours += Number(parameters.get('thrs'));
    return `Hours: ${parameters.get('thrs')}`;
  },
  submitAddLabor(task, { parameters }) {
    const hours = Number(parameters.get('lhrs'));
    // Written as a negation so that text, which becomes NaN, is refused as well as zero and
    // negative hours; `hours <= 0` would let NaN through.
    if (!(hours > 0)) return undefined;
    task.hours += hours;
    if (parameters.get('isTimeTracking') === 'true') {
      // Keeps the tracked hours beside those entered: 2.5 tracked and 3 entered give `recorded`
      // 2.5 and `billable` 3, and the task's total grows by 3.
      const recorded = Number(parameters.get('timeTrackingOrigHrs'));
      task.timed = { recorded, billable: hours };
    }
    const { building, tenant } = task;
    // The building's rates come first, so if a tenant rate had the same id, the building's would
    // be found.
    const rates = [...building.laborRates, ...(tenant ? termsOf(tenant.id).laborRates : [])];
    const rate = rates.find(({ id }) => id === Number(parameters.get('lrate')));
    return `Added Labor: ${hours} hours of labor (${rate?.name ?? 'no rate'})`;
  },
  submitReassignTask(task, { data, parameters }) {
    const id = parameters.get('prm_assign_to');
    const assignee = findAssignee(data, id);
    // Only '0' takes the task away from everyone. A missing or unknown id is refused before the
    // task is touched, so a mistyped one can not unassign it.
    if (!assignee && id !== '0') return undefined;
    task.assignee = assignee;
    const { name } = assignee ?? { name: 'nobody' };
    const ways = ['email', 'text', 'fax'].filter((way) => parameters.get(way) === 'true');
    const comment = parameters.get('comment')?.trim();
    return [
      `Task reassigned to ${name}${comment ? ` ${quote(comment)}` : ''}`,
      ways.length > 0 ? `${name} was told by ${ways.join(', ')}` : '',
    ];
  },
  submitAddMaterial: useMaterial,
  submitCommentandComplete: finish,
  submitCommentandClose: finish,
} as const satisfies Record<string, Action<Task>>;

/**
 * The common path of a change: find the action by `fsbmt`, run it, then record its line in the
 * history and give the task a new code.
 */
export function change<T extends Matter>(
  task: T | undefined,
  actions: ReadonlyMap<string, Action<T>>,
  asked: Asked,
): object {
  if (!task) return refuse('This task does not exist.');
  // An unknown action and one that returns undefined are refused alike, with no history line and
  // no new code. An action must therefore decide to refuse before it alters the task.
  const line = actions.get(asked.parameters.get('fsbmt') ?? '')?.(task, asked);
  if (line === undefined) return refuse('This change can not be made.');
  const [details, notifications = ''] = typeof line === 'string' ? [line] : line;
  // Newest first. `listMyTasks` relies on this when it takes the last entry as the oldest.
  task.history.unshift({ details, notifications, at: asked.at, by: asked.user.party.name });
  task.code = nextCode(asked.data);
  return changeReply(task);
}

/** Tells a phone which record its placeholder has become. */
export function changeReply(task: Matter): object {
  const { externalMapping, code } = task;
  return {
    listSize: 1,
    data: [{ serviceRequestId: sentId(task.id), externalMapping, fcode: code }],
  };
}

/**
 * A missing id becomes 0 and text becomes NaN, and NaN equals no id.
 */
export function findAssignee(data: Data, id: string | null): Party | undefined {
  return data.assignees.find((party) => party.id === Number(id));
}

/**
 * Both `select` functions use this to leave finished tasks out, and `takeStatus` uses it to keep
 * their status from changing.
 */
export function isOpen({ status }: Task): boolean {
  return status !== 'Completed' && status !== 'Closed' && status !== 'Cancelled';
}

export function finish(task: Task, { parameters }: Asked): string {
  takeStatus(task, parameters);
  const isClosing = parameters.get('qorsrstatus') === 'Closed';
  // `takeStatus` ignores tasks that are no longer open, so the step from Completed to Closed is
  // allowed here. A Cancelled task sent 'Closed' stays Cancelled, and the history line shows the
  // status it really has.
  if (isClosing && task.status === 'Completed') task.status = 'Closed';
  task.workSummary = parameters.get('workSummary') ?? '';
  return `${task.status} ${quote(task.workSummary)}`;
}

/**
 * The wide type lets `includes` take any text, while `satisfies` still checks the spelling of each
 * entry.
 */
const STATUSES: readonly string[] = [
  'Open',
  'Open/On-Hold',
  'Completed',
  'Closed',
  'Cancelled',
] satisfies Status[];

/** Takes the status that some changes bring along. Only an action ends "New" and "Scheduled". */
function takeStatus(task: Task, parameters: URLSearchParams): void {
  const status = parameters.get('qorsrstatus') ?? '';
  // A status that is missing or not in the list is passed over without a refusal, so a comment
  // that brings none is still recorded.
  if (STATUSES.includes(status) && isOpen(task)) task.status = status as Status;
}

/**
 * Trims the text, and gives an empty pair of quotes for null.
 */
export const quote = (text: string | null) => `"${text?.trim() ?? ''}"`;
