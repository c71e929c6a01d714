/**
 * A question of an inspection: one of those that issues and incidents have too, with photos, work that
 * comes of its answer, and choices that ask for more. All that the server sent beside stays on it.
 */
import { flag, id, list, overlay, record, texts } from '../core/text/decode.ts';
import { decodeOption, decodeQuestion as decodeCustom } from '../forms/custom-questions.ts';

export type InspectionQuestion = ReturnType<typeof decodeQuestion>;
export type Choice = ReturnType<typeof decodeChoice>;
export type LinkedTask = ReturnType<typeof decodeLinked>;

export function decodeQuestion(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    ...decodeCustom(fields),
    /** Photos are attached to the answer, and work that comes of it names it. */
    answerId: id(fields['answerId']),
    /** The answer's client key, also once the server has given it an id of its own. */
    externalAnswerIdKey: id(fields['externalAnswerIdKey']) || id(fields['answerExternalKey']),
    ...texts(fields, 'subText', 'section', 'parentSection'),
    sectionId: id(fields['sectionId']),
    /** '' where sections have nothing above them. */
    parentSectionId: id(fields['parentSectionId']),
    suiteId: id(fields['suiteId']),
    /** The planned task of the machine that an equipment inspection asks about. */
    scheduledIssueId: id(fields['scheduledIssueId']),
    isPhotoRequired: flag(fields['isPhotoRequired']),
    sectionComplete: flag(fields['sectionComplete']),
    options: list(fields['options'], decodeChoice),
    checkboxes: list(fields['checkboxes'], decodeChoice),
    documents: list(fields['documents'], record),
    assocWorkOrders: list(fields['assocWorkOrders'], decodeLinked),
    assocPMs: list(fields['assocPMs'], decodeLinked),
  } as const);
}

function decodeChoice(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    ...decodeOption(fields),
    /** The question doesn't apply. */
    allowNA: flag(fields['allowNA']),
    /** It opens a text field, whose text is an answer of its own under `promptId`. */
    hasPrompt: flag(fields['hasPrompt']),
    promptId: id(fields['promptId']),
    promptExternalKey: id(fields['promptExternalKey']),
    ...texts(fields, 'promptText', 'promptValue'),
    promptPhotoRequired: flag(fields['promptPhotoRequired']),
    /** It offers to create a work order. */
    promptWoCreate: flag(fields['promptWoCreate']),
  });
}

/** A work order or a PM task that came of an inspection; a placeholder is its id while it waits to be sent. */
export function decodeLinked(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    serviceRequestId: id(fields['serviceRequestId']),
    ...texts(fields, 'status', 'assignedTo', 'categoryIssue'),
  });
}
