/**
 * An inspection, and the short row of it that every list keeps. A classic one has all its questions on
 * the record. A dynamic one has sections, suites as a rule, and the questions of each are kept beside
 * it. The fields named here are clean; all others that the server sent stay as they came.
 */
import { dateToQor } from '../core/text/dates.ts';
import { flag, id, integer, list, overlay, record, texts } from '../core/text/decode.ts';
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

/** As My Tasks lists one that was created just now. */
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
    /** The assignee's party. */
    assignedTo: id(fields['assignedTo']),
    tenantId: id(fields['tenantId']),
    /** Its questions are about one machine. */
    isEquipmentInspection: flag(fields['isEquipmentInspection']),
    headerQuestions: list(fields['headerQuestions'], decodeQuestion),
    bodyQuestions: withOwnKeys(list(fields['bodyQuestions'], decodeQuestion)),
    sections: list(fields['sections'], decodeSection),
    assocWorkOrders: list(fields['assocWorkOrders'], decodeLinked),
    history: list(fields['history'], decodeHistoryEntry),
    documents: list(fields['documents'], record),
  } as const);
}

/** How far a section is, and what it is called. */
export function decodeSection(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    sectionId: id(fields['sectionId']),
    parentSectionId: id(fields['parentSectionId']),
    /** The names of the section and of what is above it: a suite on its floor. */
    ...texts(fields, 'section', 'parentSection'),
    /** The change code of its questions. */
    fcode: id(fields['fcode']),
    sectionComplete: flag(fields['sectionComplete']),
    savedQuestions: integer(fields['savedQuestions']),
    allQuestions: integer(fields['allQuestions']),
  });
}

/** Each section has a copy of the template's questions, keys included: what is answered there goes by its id. */
export function decodeSectionQuestions(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    /** Colleagues had answered there before the user did, and the device doesn't have that yet. */
    isBehind: flag(fields['isBehind']),
    sectionQuestions: list(fields['sectionQuestions'], (sent) => withoutKeys(decodeQuestion(sent))),
  });
}

/** So may each machine: a key that several questions have names none of them. */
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

/** One that is finished is in no list. */
export function isOpen({ status }: Inspection): boolean {
  return !['Completed', 'Closed', 'Cancelled', 'Pending Completion'].includes(status);
}

/** For whoever would still change it. */
export const sayOver = ({ status }: Inspection) =>
  `This inspection is ${status.toLowerCase()} already.`;

/** Made here for somebody else, or with sections that only the server makes: it comes back from there. */
export function isCreatedByServer({
  serviceRequestId,
  isDynamicInspection,
  assignedTo,
}: Inspection) {
  return isPlaceholder(serviceRequestId) && (isDynamicInspection || assignedTo !== getPMO().lprty);
}
