/**
 * An inspection, and its row in lists, decoded from what the server sends. A classic inspection has all
 * questions on its record. A dynamic one has sections, usually suites, whose questions are stored separately.
 * Fields that are not named here are kept as they came.
 */
import { dateToQor } from '../core/text/dates.ts';
import {
  changeCode,
  flag,
  id,
  integer,
  list,
  overlay,
  record,
  texts,
} from '../core/text/decode.ts';
import { decodeHistoryEntry } from '../records/history.ts';
import { contactIn } from '../records/messages/recipients.ts';
import { getPMO } from '../core/session/session.ts';
import { decodeIdentity, isPlaceholder } from '../records/reference.ts';
import type { RecordAsTask } from '../records/stored-tasks.ts';
import { decodeLinked, decodeQuestion, type Choice, type InspectionQuestion } from './question.ts';

export type InspectionRow = ReturnType<typeof decodeRow>;
export type Inspection = ReturnType<typeof decodeInspection>;
export type Section = ReturnType<typeof decodeSection>;

export function decodeRow(value: unknown) {
  const fields = record(value);
  return {
    ...decodeIdentity(fields),
    ...texts(
      fields,
      'inspectionTitle',
      'buildingName',
      'dueDate',
      /** The tenant of a tenant inspection. */
      'referToAs',
    ),
    isTenantInspection: flag(fields['isTenantInspection']),
    isDynamicInspection: flag(fields['isDynamicInspection']),
    mobileFailureAlert: flag(fields['mobileFailureAlert']),
  } as const;
}

/** The row in My Tasks of an inspection that was just created. */
export const toTask = (inspection: Inspection): RecordAsTask => ({
  ...inspection,
  objectType: 'Inspection',
  dateCreated: dateToQor(new Date()),
  taskDescription: inspection.inspectionTitle,
});

export function decodeInspection(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    ...decodeRow(fields),
    ...contactIn(fields),
    ...texts(
      fields,
      'status',
      /** When it was completed; '' while it isn't. */
      'dateOfInspection',
      'assignedToName',
    ),
    buildingId: id(fields['buildingId']),
    /** The assignee's id; compare it with the session's `lprty`. */
    assignedTo: id(fields['assignedTo']),
    tenantId: id(fields['tenantId']),
    /** Whether its questions are about machines. */
    isEquipmentInspection: flag(fields['isEquipmentInspection']),
    headerQuestions: list(fields['headerQuestions'], decodeQuestion),
    bodyQuestions: withOwnKeys(list(fields['bodyQuestions'], decodeQuestion)),
    sections: list(fields['sections'], decodeSection),
    assocWorkOrders: list(fields['assocWorkOrders'], decodeLinked),
    history: list(fields['history'], decodeHistoryEntry),
    documents: list(fields['documents'], record),
  } as const);
}

/** The name and the progress of a section. */
export function decodeSection(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    sectionId: id(fields['sectionId']),
    parentSectionId: id(fields['parentSectionId']),
    /** The names of the section and of what is above it: a suite on its floor. */
    ...texts(fields, 'section', 'parentSection'),
    /** The change code of its questions. */
    fcode: changeCode(fields['fcode']),
    sectionComplete: flag(fields['sectionComplete']),
    savedQuestions: integer(fields['savedQuestions']),
    allQuestions: integer(fields['allQuestions']),
  });
}

/**
 * The questions of a section. Each section has a copy of the template's questions with the same client keys,
 * so answers go by the server's ids here.
 */
export function decodeSectionQuestions(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    /** Whether colleagues have answered here, too, and the device doesn't have those answers yet. */
    isBehind: flag(fields['isBehind']),
    sectionQuestions: list(fields['sectionQuestions'], (sent) => withoutKeys(decodeQuestion(sent))),
  });
}

/**
 * Questions about several machines may have the same client keys, too. Such a key is removed, since it
 * doesn't tell them apart.
 */
function withOwnKeys(questions: readonly InspectionQuestion[]): InspectionQuestion[] {
  const last = new Map(questions.map(({ externalKey }, index) => [externalKey, index]));
  const isShared = ({ externalKey }: InspectionQuestion, index: number) =>
    last.get(externalKey) !== index;
  const shared = new Set(questions.filter(isShared).map(({ externalKey }) => externalKey));
  return questions.map((one) => (shared.has(one.externalKey) ? withoutKeys(one) : one));
}

function withoutKeys(question: InspectionQuestion): InspectionQuestion {
  const withoutKey = (choice: Choice): Choice => ({ ...choice, promptExternalKey: '' });
  return {
    ...question,
    externalKey: '',
    externalAnswerIdKey: '',
    options: question.options.map(withoutKey),
    checkboxes: question.checkboxes.map(withoutKey),
  };
}

/** Closed inspections are in no list. */
export function isOpen({ status }: Inspection): boolean {
  return !['Completed', 'Closed', 'Cancelled', 'Pending Completion'].includes(status);
}

/** What users read who try to change a closed inspection. */
export const sayClosed = ({ status }: Inspection) =>
  `This inspection is ${status.toLowerCase()} already.`;

/**
 * Whether a new inspection can't be shown before the server has created it: it is for a colleague, or only
 * the server can make its sections.
 */
export function isCreatedByServer({
  serviceRequestId,
  isDynamicInspection,
  assignedTo,
}: Inspection) {
  return isPlaceholder(serviceRequestId) && (isDynamicInspection || assignedTo !== getPMO().lprty);
}
