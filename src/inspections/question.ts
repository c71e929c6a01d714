/**
 * A question of an inspection: a custom question with photos, with work that was created from its answer, and
 * with choices that open a text field. All other fields that the server sends are kept.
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
    /** The id of the answer: its photos, and work created from it, refer to that. */
    answerId: id(fields['answerId']),
    /** The answer's client key. It stays the same when the server gives the answer an id. */
    externalAnswerIdKey: id(fields['externalAnswerIdKey']) || id(fields['answerExternalKey']),
    ...texts(fields, 'subText', 'section', 'parentSection'),
    sectionId: id(fields['sectionId']),
    /** '' if the section has no parent. */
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
    /** Whether choosing it means that the question doesn't apply. */
    allowNA: flag(fields['allowNA']),
    /** Whether it opens a text field. That text is an answer of its own, named by `promptId`. */
    hasPrompt: flag(fields['hasPrompt']),
    promptId: id(fields['promptId']),
    promptExternalKey: id(fields['promptExternalKey']),
    ...texts(fields, 'promptText', 'promptValue'),
    promptPhotoRequired: flag(fields['promptPhotoRequired']),
    /** Whether choosing it offers to create a work order. */
    promptWoCreate: flag(fields['promptWoCreate']),
  });
}

/** A work order or a PM task created from an answer. Its id is a placeholder until the server has it. */
export function decodeLinked(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    serviceRequestId: id(fields['serviceRequestId']),
    ...texts(fields, 'status', 'assignedTo', 'categoryIssue'),
  });
}
