/**
 * A work order, and the short row that lists have of it. The fields named here are decoded. All others stay
 * on the record as the server sent them, so that storing it loses nothing.
 */
import {
  decimal,
  flag,
  id,
  list,
  overlay,
  record,
  text,
  texts,
  type Fields,
  type Named,
} from '../core/text/decode.ts';
import { decodeQuestion } from '../forms/custom-questions.ts';
import { decodeForm } from '../forms/work-order-form.ts';
import { decodeJobCost } from '../records/costs/job-cost.ts';
import { contactIn } from '../records/messages/recipients.ts';
import { decodeIdentity } from '../records/reference.ts';
import { decodeHistoryEntry } from '../records/history.ts';
import type { RecordAsTask } from '../records/stored-tasks.ts';

export type WorkOrderRow = ReturnType<typeof decodeRow>;
export type Target = ReturnType<typeof target>;
export type WorkOrder = ReturnType<typeof decodeWorkOrder>;

export function decodeRow(value: unknown) {
  const fields = record(value);
  return {
    ...decodeIdentity(fields),
    categoryIssue: text(fields['categoryIssue']),
    buildingName: text(fields['buildingName']),
    floor: text(fields['floor']),
    suite: text(fields['suite']),
    location: text(fields['location']),
    contact: text(fields['contact']),
    contactOrg: text(fields['contactOrg']),
    assignedTo: text(fields['assignedTo']),
    dateCreated: text(fields['dateCreated']),
    hasAcknowledged: flag(fields['hasAcknowledged']),
    /** Whether it is critical. */
    alert: flag(fields['alert']),
    isHeld: flag(fields['isHeld']),
    /** What was promised; without a date it is no promise. */
    targetThresholdArray: list(fields['targetThresholdArray'], target).filter(
      ({ dueDate }) => dueDate !== '',
    ),
  } as const;
}

/** The server sends the status only with the whole record. */
export type RowWithStatus = WorkOrderRow & { readonly status?: string };

/** The row of a record that was changed here. It has no change code, so that the server's copy is read. */
export function prepareWOforList(order: WorkOrder): WorkOrderRow {
  return { ...decodeRow(order), fcode: '' };
}

/** As My Tasks lists it. */
export const toTask = (order: WorkOrder): RecordAsTask => ({
  ...order,
  objectType: 'Work Order',
  taskDescription: order.details,
});

export function decodeWorkOrder(value: unknown) {
  const fields = record(value);
  const known = {
    ...decodeRow(fields),
    ...contactIn(fields),
    ...texts(
      fields,
      'status',
      'details',
      'serviceLevel',
      'workSummary',
      /** The hours that the work clock has recorded. */
      'timeTrackingOrigHours',
      /** When it happened; '' while it hasn't. */
      'acknowledged',
      'arrived',
      'scheduledDate',
      'phoneAddress',
      'photoUrl',
      'photoUrlFcode',
    ),
    /** Where the user stamped it, and where its first photo with a position was taken. */
    ...position(fields, 'explLatitude', 'explLongetude'),
    ...position(fields, 'implLatitude', 'implLongetude'),
    categoryIssueId: id(fields['categoryIssueId']),
    buildingId: id(fields['buildingId']),
    tenantId: id(fields['tenantId']),
    /** The assignee's party, '0' for nobody. */
    assignToSelected: id(fields['assignToSelected']) || '0',
    flagSelected: id(fields['flagSelected']) || '0',
    hasArrived: flag(fields['hasArrived']),
    arrivalRequired: flag(fields['arrivalRequired']),
    estimateIssue: flag(fields['estimateIssue']),
    estimateOpen: flag(fields['estimateOpen']),
    /** Then its details can't be edited; true if the server doesn't send it. */
    isResourceRequest: flag(fields['isResourceRequest'], true),
    history: list(fields['history'], decodeHistoryEntry),
    documents: list(fields['documents'], record),
    /** The work order's own form. */
    formData: decodeForm(fields['formData']),
    jobCostData: decodeJobCost(fields['jobCostData']),
    /** The organization's questions about its type of issue. */
    questions: list(fields['questions'], decodeQuestion),
  } as const;
  return overlay(fields, known);
}

/** Both are '' if there is no position; the server may send 0 for that. */
function position<Name extends string>(fields: Fields, latitude: Name, longitude: Name) {
  return texts(decimal(fields[latitude]) === 0 ? {} : fields, latitude, longitude);
}

export const assigneeOf = ({ assignToSelected: id, assignedTo: name }: WorkOrder): Named => ({
  id,
  name,
});

export function isOpen({ status }: WorkOrder): boolean {
  return !['Completed', 'Closed', 'Cancelled'].includes(status);
}

/** A scheduled work order needs nothing until its day comes. */
export function isScheduled({ status }: Pick<RowWithStatus, 'status'>): boolean {
  return status === 'Scheduled';
}

/** The message for a user who wanted to change a closed order. */
export const sayClosed = ({ status }: WorkOrder) =>
  `This work order is ${status.toLowerCase()} already.`;

/** Whether this step meets the target, by the server's word for it. */
export function isAbout({ requirement }: Target, step: 'acknowledge' | 'arrive'): boolean {
  return requirement.toLowerCase().startsWith(step);
}

function target(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    /** What must have happened: "Arrive". */
    requirement: text(fields['requirement']),
    dueDate: text(fields['dueDate']),
    hasBeenMet: flag(fields['hasBeenMet']),
    overDue: flag(fields['overDue']),
  });
}
