/** Changes to a work order: each changes the record and puts a line on top of its history. */
import { ISSUE_TYPES } from '../../data/workorders/issue-types.ts';
import { formFor } from '../../data/workorders/work-order-forms.ts';
import type { Party, WorkOrder } from '../../data/records.ts';
import { FLAGS } from '../buildings.ts';
import { fillForm, takeAnswers } from '../answers.ts';
import { addCoding, deleteCoding, saveCosts } from './job-costs.ts';
import type { Asked } from '../route.ts';
import { change, finish, quote, TASK_ACTIONS, type Action } from '../task-changes.ts';
import { findWorkOrder } from './work-orders.ts';

/**
 * The shared task actions are spread in first, so an entry below with the same name takes their
 * place, as submitReassignTask does. Each action changes the order in place and returns the line
 * for its history. A Map finds only the names listed here, where a plain object would also answer
 * to inherited ones such as "constructor".
 */
const ACTIONS = new Map(
  Object.entries<Action<WorkOrder>>({
    ...TASK_ACTIONS,
    acknowledgeTask(order, { at }) {
      order.acknowledgedAt = at;
      // Only a new order is opened by this; one that is on hold keeps its status.
      if (order.status === 'New') order.status = 'Open';
      return 'Acknowledged';
    },
    submitArrival(order, { at }) {
      order.arrivedAt = at;
      return 'Arrived';
    },
    submitChangeStatus(order, { parameters }) {
      takeCritical(order, parameters);
      // An absent parameter gives 0, since Number(null) is 0.
      order.flag = Number(parameters.get('flag'));
      const name = FLAGS.find(({ id }) => id === order.flag)?.name;
      return name === undefined ? 'Flag removed' : `Set flag to ${name}`;
    },
    submitStartHold(order, { parameters }) {
      takeCritical(order, parameters);
      order.status = 'Open/On-Hold';
      return `Put task on hold ${quote(parameters.get('comment'))}`;
    },
    submitEndHold(order, { parameters }) {
      takeCritical(order, parameters);
      order.status = 'Open';
      // The comment is optional here: absent, empty or only blanks all give the plain line without
      // a quotation.
      const comment = parameters.get('comment')?.trim();
      return comment ? `Resolved hold ${quote(comment)}` : 'Resolved hold';
    },
    submitSaveDetails(order, { parameters }) {
      // An id that is missing or not in the list finds nothing, and then the type, the form and
      // the questions all stay as they were.
      const issueType = ISSUE_TYPES.find(({ id }) => id === Number(parameters.get('id_issue')));
      if (issueType) {
        order.issueType = issueType;
        // The form and the questions belong to the issue type, so both are replaced along with it;
        // answers given for the old type don't carry over.
        order.form = formFor(issueType.name);
        order.questions = [];
      }
      order.details = parameters.get('prm_details') ?? '';
      return 'Details changed';
    },
    submitForm(order, { parameters }) {
      fillForm(order, parameters);
      return 'Form data saved';
    },
    submitUpdateForm(order, { parameters }) {
      takeAnswers(order, parameters);
      return 'Questions answered';
    },
    submitReassignTask(order, asked) {
      // Calls the shared action itself, not the entry of the same name in ACTIONS, which is this
      // very function. The acknowledgement is dropped only when that action gives a line, so a
      // reassignment without one leaves it in place.
      const line = TASK_ACTIONS.submitReassignTask(order, asked);
      if (line) order.acknowledgedAt = undefined;
      return line;
    },
    submitCosts: saveCosts,
    submitAddCoding: addCoding,
    submitDeleteCodings: deleteCoding,
    closeTask: finish,
    submitAddExplGeolocation(order, { parameters }) {
      order.stampedPosition = positionIn(parameters, 'expl');
      return 'Geolocation stamp added';
    },
    deleteExplGeolocation(order) {
      order.stampedPosition = undefined;
      return 'Geolocation cleared';
    },
    submitAddImplGeolocation(order, { parameters }) {
      order.photoPosition = positionIn(parameters, 'impl');
      return 'Position taken from a photo';
    },
  }),
);

export function changeWorkOrder(asked: Asked): object {
  // The order is undefined when findWorkOrder has no match, and change receives it that way.
  return change(findWorkOrder(asked), ACTIONS, asked);
}

/** Whoever gets the work order has to acknowledge it anew. */
export function assign(order: WorkOrder, assignee: Party | undefined): void {
  // Without an assignee the order moves to the list that unassignedWorkOrders gives.
  order.assignee = assignee;
  order.acknowledgedAt = undefined;
}

/** Absent on the changes that have no such box; empty when it is not ticked. */
function takeCritical(order: WorkOrder, parameters: URLSearchParams): void {
  const ticked = parameters.get('prm_alert');
  if (ticked !== null) order.critical = ticked === 'true';
}

/** The longitude's odd spelling is the organization's. */
export function positionIn(parameters: URLSearchParams, kind: 'expl' | 'impl') {
  const latitude = parameters.get(`${kind}Latitude`);
  const longitude = parameters.get(`${kind}Longetude`);
  // Both coordinates must be there and not empty, so half a position is never stored. They stay
  // strings, which is why "0", on the equator or the prime meridian, still counts as given.
  return latitude && longitude ? { latitude, longitude } : undefined;
}
