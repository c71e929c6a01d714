/** Changes to a work order: each changes the record and puts a line on top of its history. */
import { nextCode, type Data } from '../data/data.ts';
import { ISSUE_TYPES } from '../data/issue-types.ts';
import { termsOf } from '../data/charges.ts';
import { formFor } from '../data/work-order-forms.ts';
import type { Party, Status, WorkOrder } from '../data/records.ts';
import { FLAGS } from './buildings.ts';
import { fillForm, takeAnswers } from './answers.ts';
import { addDocument } from './documents.ts';
import { addCoding, deleteCoding, saveCosts } from './job-costs.ts';
import { useMaterial } from './material.ts';
import { sendMessage } from './messages.ts';
import { refuse, type Asked } from './route.ts';
import { sentId } from './wire.ts';
import { findWorkOrder, isOpen } from './work-orders.ts';

/**
 * Changes the record and answers the line for its history, with whom it was told; nothing when the
 * change makes no sense.
 */
type Action = (
  order: WorkOrder,
  asked: Asked,
) => string | readonly [details: string, notifications: string] | undefined;

/**
 * Keyed by the fsbmt parameter of the call. A Map finds only the names listed here, not inherited
 * ones such as toString. The entries write to the order directly, while changeWorkOrder adds the
 * history line and the new code.
 */
const ACTIONS = new Map(
  Object.entries<Action>({
    acknowledgeTask(order, { at }) {
      order.acknowledgedAt = at;
      // Only a new order is opened by this; any other status stays as it is.
      if (order.status === 'New') order.status = 'Open';
      return 'Acknowledged';
    },
    submitArrival(order, { at }) {
      order.arrivedAt = at;
      return 'Arrived';
    },
    submitComment(order, { parameters }) {
      takeStatus(order, parameters);
      return `Comment ${quote(parameters.get('comment'))}`;
    },
    submitChangeStatus(order, { parameters }) {
      takeCritical(order, parameters);
      // An absent flag is read as 0. When FLAGS has no entry for the number, the history says that
      // the flag was removed.
      order.flag = Number(parameters.get('flag'));
      const name = FLAGS.find(({ id }) => id === order.flag)?.name;
      return name === undefined ? 'Flag removed' : `Set flag to ${name}`;
    },
    submitStartHold(order, { parameters }) {
      takeCritical(order, parameters);
      // Set here directly, without regard to the status the phone sends along.
      order.status = 'Open/On-Hold';
      return `Put task on hold ${quote(parameters.get('comment'))}`;
    },
    submitEndHold(order, { parameters }) {
      takeCritical(order, parameters);
      order.status = 'Open';
      const comment = parameters.get('comment')?.trim();
      return comment ? `Resolved hold ${quote(comment)}` : 'Resolved hold';
    },
    submitSaveDetails(order, { parameters }) {
      const issueType = ISSUE_TYPES.find(({ id }) => id === Number(parameters.get('id_issue')));
      // A known issue type brings its own form, and the questions of the former one are dropped,
      // even if the type is the same as before. An unknown id leaves all three alone.
      if (issueType) {
        order.issueType = issueType;
        order.form = formFor(issueType.name);
        order.questions = [];
      }
      // Written on every call, so an absent text empties the details.
      order.details = parameters.get('prm_details') ?? '';
      return 'Details changed';
    },
    submitReassignTask(order, { data, parameters }) {
      const id = parameters.get('prm_assign_to');
      const assignee = findAssignee(data, id);
      // "0" takes the order away from everybody; any other id without an assignee is refused
      // before the order is touched.
      if (!assignee && id !== '0') return undefined;
      assign(order, assignee);
      const { name } = assignee ?? { name: 'nobody' };
      const ways = ['email', 'text', 'fax'].filter((way) => parameters.get(way) === 'true');
      const comment = parameters.get('comment')?.trim();
      // The second text goes into the notifications of the history entry; with email and fax
      // ticked it ends in "was told by email, fax".
      return [
        `Task reassigned to ${name}${comment ? ` ${quote(comment)}` : ''}`,
        ways.length > 0 ? `${name} was told by ${ways.join(', ')}` : '',
      ];
    },
    submitHours(order, { parameters }) {
      takeStatus(order, parameters);
      // Adds to the same total as submitAddLabor: 2 hours and then 1.5 make 3.5.
      order.hours += Number(parameters.get('thrs'));
      return `Hours: ${parameters.get('thrs')}`;
    },
    submitForm(order, { parameters }) {
      fillForm(order, parameters);
      return 'Form data saved';
    },
    submitUpdateForm(order, { parameters }) {
      takeAnswers(order, parameters);
      return 'Questions answered';
    },
    submitAddLabor(order, { parameters }) {
      const hours = Number(parameters.get('lhrs'));
      // Written as a negation so that NaN, from a text that is no number, is refused along with
      // zero and negative hours.
      if (!(hours > 0)) return undefined;
      order.hours += hours;
      if (parameters.get('isTimeTracking') === 'true') {
        const recorded = Number(parameters.get('timeTrackingOrigHrs'));
        // Keeps the measured time beside the hours that were entered, and replaces an earlier
        // pair.
        order.timed = { recorded, billable: hours };
      }
      const { building, tenant } = order;
      // The building's rates come before those in the tenant's terms, so the building's wins if an
      // id occurs in both. The rate only supplies a name for the history; labor without a known
      // one is still added.
      const rates = [...building.laborRates, ...(tenant ? termsOf(tenant.id).laborRates : [])];
      const rate = rates.find(({ id }) => id === Number(parameters.get('lrate')));
      return `Added Labor: ${hours} hours of labor (${rate?.name ?? 'no rate'})`;
    },
    submitAddMaterial: useMaterial,
    submitCosts: saveCosts,
    submitAddCoding: addCoding,
    submitDeleteCodings: deleteCoding,
    submitSendMessage: sendMessage,
    closeTask: finish,
    submitCommentandComplete: finish,
    submitCommentandClose: finish,
    submitAddExplGeolocation(order, { parameters }) {
      order.stampedPosition = positionIn(parameters, 'expl');
      return 'Geolocation stamp added';
    },
    deleteExplGeolocation(order) {
      // Clears the stamp alone; a position taken from a photo is a separate field and stays.
      order.stampedPosition = undefined;
      return 'Geolocation cleared';
    },
    submitAddImplGeolocation(order, { parameters }) {
      order.photoPosition = positionIn(parameters, 'impl');
      return 'Position taken from a photo';
    },
    AddDocument(order, asked) {
      const document = addDocument(order, asked);
      // Without a document the undefined passes through, and changeWorkOrder refuses the change. A
      // signature puts its own notes into the history.
      return document && (document.kind === 'signature' ? document.notes : 'Photo added');
    },
  }),
);

/**
 * Runs the named action, then records its line on top of the history and gives the order a new
 * code. An action has to make its checks before it writes, because nothing is rolled back when it
 * answers undefined.
 */
export function changeWorkOrder(asked: Asked): object {
  const order = findWorkOrder(asked);
  if (!order) return refuse('This work order does not exist.');
  const action = ACTIONS.get(asked.parameters.get('fsbmt') ?? '');
  const line = action?.(order, asked);
  // Covers both an unknown name and an action that declined. The comparison is with undefined, so
  // an empty line would still count as a change.
  if (line === undefined) return refuse('This change can not be made.');
  const [details, notifications = ''] = typeof line === 'string' ? [line] : line;
  order.history.unshift({ details, notifications, at: asked.at, by: asked.user.party.name });
  // Clients compare codes with the last one they read, so without a new one listUpdates would not
  // report the change to a phone that already holds the order.
  order.code = nextCode(asked.data);
  return changeReply(order);
}

/** Tells a phone which record its placeholder has become. */
export function changeReply(order: WorkOrder): object {
  const { externalMapping, code } = order;
  return {
    listSize: 1,
    data: [{ serviceRequestId: sentId(order.id), externalMapping, fcode: code }],
  };
}

/**
 * An absent id is read as 0, and an id that fits no assignee gives undefined, which callers take
 * as nobody or as a reason to refuse.
 */
export function findAssignee(data: Data, id: string | null): Party | undefined {
  return data.assignees.find((party) => party.id === Number(id));
}

/** Whoever gets the work order has to acknowledge it anew. */
export function assign(order: WorkOrder, assignee: Party | undefined): void {
  order.assignee = assignee;
  order.acknowledgedAt = undefined;
}

/**
 * The status is taken first because the history line quotes it. If the phone sends none that is
 * accepted, the line names the status the order already has.
 */
function finish(order: WorkOrder, { parameters }: Asked): string {
  takeStatus(order, parameters);
  order.workSummary = parameters.get('workSummary') ?? '';
  return `${order.status} ${quote(order.workSummary)}`;
}

/**
 * What a phone may set through takeStatus; satisfies lets the compiler check each text against
 * Status, while the wider type allows includes to test any text.
 */
const STATUSES: readonly string[] = [
  'Open',
  'Open/On-Hold',
  'Completed',
  'Closed',
  'Cancelled',
] satisfies Status[];

/** Some changes carry the status that the phone knows; "New" and "Scheduled" end only by an action. */
function takeStatus(order: WorkOrder, parameters: URLSearchParams): void {
  const status = parameters.get('qorsrstatus') ?? '';
  // An order that is no longer open keeps its status, so a late comment from a phone with an old
  // list can't reopen it.
  if (STATUSES.includes(status) && isOpen(order)) order.status = status as Status;
}

/** Absent on the changes that have no such box; empty when it is not ticked. */
function takeCritical(order: WorkOrder, parameters: URLSearchParams): void {
  const ticked = parameters.get('prm_alert');
  // Null means that the box wasn't part of the call and keeps the mark; any text but "true"
  // removes it.
  if (ticked !== null) order.critical = ticked === 'true';
}

/** The longitude's odd spelling is the organization's. */
export function positionIn(parameters: URLSearchParams, kind: 'expl' | 'impl') {
  const latitude = parameters.get(`${kind}Latitude`);
  const longitude = parameters.get(`${kind}Longetude`);
  // Half a position is no position. The values stay text, so "0" is a valid coordinate and not
  // taken for a missing one.
  return latitude && longitude ? { latitude, longitude } : undefined;
}

const quote = (text: string | null) => `"${text ?? ''}"`;
