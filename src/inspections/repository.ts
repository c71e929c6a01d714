/**
 * The inspections on the device: whole records, the user's own list, all others that they may see, and
 * the questions of each section of a dynamic one. Nothing else writes them.
 *
 *     const inspection = await inspections.read(id);
 *     await save(inspections, inspection, addLabor(hours));
 *
 *     const questions = await sectionQuestions.read(inspection.serviceRequestId, sectionId);
 *     const answered = sectionQuestions.change(inspection.serviceRequestId, sectionId, takeAnswers);
 *     await save(inspections, inspection, sendAnswers(), answered);
 */
import { getPropsReqPM } from '../core/queue/write.ts';
import type { Group } from '../core/reads/reads.ts';
import { getPMO } from '../core/session/session.ts';
import { createRecordCache } from '../records/cache/record-cache.ts';
import { recordParts } from '../records/cache/record-parts.ts';
import { storedList } from '../records/cache/stored-list.ts';
import {
  decodeInspection,
  decodeRow,
  decodeSectionQuestions,
  isCreatedByServer,
  isOpen,
  type Inspection,
  type Section,
} from './inspection.ts';
import { withClientKeys } from './client-keys.ts';
import type { InspectionQuestion } from './question.ts';
import { REBASING } from './rebasing.ts';

const toRow = (inspection: Inspection) => ({ ...decodeRow(inspection), fcode: '' });

const isListed = (inspection: Inspection) => isOpen(inspection) && !isCreatedByServer(inspection);

/** The inspections that are assigned to the user. */
export const myInspections = storedList({
  key: () => `inspections${getPMO().id}_mine`,
  decodeRow,
  toRow,
  holds: (inspection: Inspection) =>
    isListed(inspection) && inspection.assignedTo === getPMO().lprty,
  stays: (after, before) => isOpen(after) && after.assignedTo === before.assignedTo,
});

/** All inspections that the user may see, their own included. */
export const allInspections = storedList({
  key: () => `inspections${getPMO().id}_all`,
  decodeRow,
  toRow,
  holds: isListed,
});

const filesOf = (questions: readonly InspectionQuestion[]) =>
  questions.flatMap(({ documents }) => documents);

export const inspections = createRecordCache({
  key: (id) => `insp_${getPMO().id}_${id}`,
  decode: decodeInspection,
  documentsOf: ({ headerQuestions, bodyQuestions, documents }: Inspection) => [
    ...filesOf([...headerQuestions, ...bodyQuestions]),
    ...documents,
  ],
  isOpen,
  lists: [myInspections, allInspections],
  subTT: 'UpdateIns',
  useDoubleNames: true,
  bucket: () => 'inspections',
  creationReq: getPropsReqPM,
  displayName: ({ inspectionTitle }) => inspectionTitle,
  inherit: withClientKeys,
  ...REBASING,
});

/** The questions of dynamic inspections, stored by the ids of the inspection and the section. */
export const sectionQuestions = recordParts({
  key: inspections.key,
  decode: decodeSectionQuestions,
  documentsOf: (section) => filesOf(section.sectionQuestions),
});

/**
 * Stores the questions that a load has read, unless the user has answered some since. The record's entry of
 * the section gets their change code, too: with another one they would count as outdated.
 */
export function keepQuestions(id: string, sectionId: string, reply: string, code: string): Group {
  const isOld = (one: Section) => one.sectionId === sectionId && one.fcode !== code;
  const takeCode = (one: Section) => (isOld(one) ? { ...one, fcode: code } : one);
  const ops = [
    ...sectionQuestions.keep(id, sectionId, reply, code),
    inspections.updateOp(id, (inspection) =>
      inspection.sections.some(isOld)
        ? { ...inspection, sections: inspection.sections.map(takeCode) }
        : inspection,
    ),
  ];
  return (isNewer) => (isNewer(sectionQuestions.key(id, sectionId)) ? [] : ops);
}
