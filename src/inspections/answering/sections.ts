/**
 * The sections of an inspection with what each asks. Those of a classic one are on its record, those of a
 * dynamic one lie beside it. What is asked about the whole inspection is a section, too: the first one.
 */
import { STRINGS } from '../../core/strings/strings.ts';
import { filesOfRecord } from '../../photos/pending-photos.ts';
import type { Inspection, Section } from '../inspection.ts';
import type { InspectionQuestion } from '../question.ts';
import { sectionQuestions } from '../repository.ts';
import { askedOf, type Asked } from './asked.ts';

export interface AskedSection {
  readonly id: string;
  /** '' where the organization has given it none. */
  readonly name: string;
  /** What is above it, such as the floor of a suite; '' where nothing is. */
  readonly parentId: string;
  readonly parentName: string;
  readonly asked: readonly Asked[];
}

/** The section that is about the whole inspection; drafts on phones know it by this name. */
export const GENERAL = 'whole';

export function nameOfSection(
  { name, parentName }: Pick<AskedSection, 'name' | 'parentName'>,
  { isDynamicInspection }: Inspection,
): string {
  const names = isDynamicInspection ? [parentName, name] : [name];
  return names.filter(Boolean).join(' / ') || STRINGS.SECTION_WITHOUT_NAME;
}

/** Those on the record. */
export async function sectionsOf(inspection: Inspection): Promise<readonly AskedSection[]> {
  const { headerQuestions, bodyQuestions } = inspection;
  const general = {
    id: GENERAL,
    name: '',
    parentId: '',
    parentName: '',
    asked: headerQuestions.map((question) => askedOf(question)),
  };
  const others = [...Map.groupBy(bodyQuestions, ({ sectionId }) => sectionId)].map(
    async ([id, questions]): Promise<AskedSection> => {
      const { section, parentSectionId, parentSection } = questions[0]!;
      return {
        id,
        name: section,
        parentId: parentSectionId,
        parentName: parentSection,
        asked: await askAll(inspection, questions),
      };
    },
  );
  return [general, ...(await Promise.all(others))];
}

/** All that the device has; `missing` are those that it lacks. */
export async function allSections(inspection: Inspection) {
  const beside = inspection.isDynamicInspection ? inspection.sections : [];
  const read = await Promise.all(beside.map((section) => readSection(inspection, section)));
  return {
    sections: [
      ...(await sectionsOf(inspection)),
      ...read.filter((section) => section !== undefined),
    ],
    missing: beside.filter((_, index) => !read[index]),
  };
}

/** One that lies beside it; undefined when the device doesn't have it, or only its name. */
export async function readSection(
  inspection: Inspection,
  { sectionId, section, parentSectionId, parentSection, allQuestions }: Section,
): Promise<AskedSection | undefined> {
  const kept = await sectionQuestions.read(inspection.serviceRequestId, sectionId);
  if (!kept || (kept.sectionQuestions.length === 0 && allQuestions > 0)) return undefined;
  return {
    id: sectionId,
    name: section,
    parentId: parentSectionId,
    parentName: parentSection,
    asked: await askAll(inspection, kept.sectionQuestions),
  };
}

function askAll(
  { isEquipmentInspection }: Inspection,
  questions: readonly InspectionQuestion[],
): Promise<readonly Asked[]> {
  return Promise.all(
    questions.map(async (question, index) => {
      // Only those about a machine come with steps.
      const asked = isEquipmentInspection ? question : { ...question, subText: '' };
      return askedOf(asked, index + 1, await filesOfRecord(filesOf(question)));
    }),
  );
}

/** An answer has files as a record has. */
export const filesOf = ({ answerId, externalAnswerIdKey, documents }: InspectionQuestion) => ({
  serviceRequestId: answerId,
  externalMapping: externalAnswerIdKey,
  numberedAs: 'answer',
  documents,
});
