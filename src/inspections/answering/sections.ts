/**
 * The sections of an inspection with what each asks. Those of a classic one are on its record, those of a
 * dynamic one lie beside it. What is asked about the whole inspection is a section, too: the first one.
 */
import { STRINGS } from '../../core/strings/strings.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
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
  /** Colleagues have answered there since these questions came: the record knows more of them. */
  readonly isBehind: boolean;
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
    isBehind: false,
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
        isBehind: false,
      };
    },
  );
  return [general, ...(await Promise.all(others))];
}

/** All that the device has; `missing` are those that it lacks. */
export async function allSections(inspection: Inspection) {
  const beside = inspection.isDynamicInspection ? inspection.sections : [];
  const read = await readSections(inspection, beside);
  return {
    sections: [
      ...(await sectionsOf(inspection)),
      ...read.filter((section) => section !== undefined),
    ],
    missing: beside.filter((_, index) => !read[index]),
  };
}

/** Those that lie beside it; undefined for each that the device doesn't have, or only its name. */
export async function readSections(
  inspection: Inspection,
  sections: readonly Section[],
): Promise<readonly (AskedSection | undefined)[]> {
  const { serviceRequestId } = inspection;
  // What was answered here has no change code.
  const codes = await getChangeCodes(
    sections.map(({ sectionId }) => sectionQuestions.key(serviceRequestId, sectionId)),
  );
  return Promise.all(
    sections.map(async (one, index): Promise<AskedSection | undefined> => {
      const kept = await sectionQuestions.read(serviceRequestId, one.sectionId);
      if (!kept || (kept.sectionQuestions.length === 0 && one.allQuestions > 0)) return undefined;
      return {
        id: one.sectionId,
        name: one.section,
        parentId: one.parentSectionId,
        parentName: one.parentSection,
        asked: await askAll(inspection, kept.sectionQuestions),
        isBehind: kept.isBehind || isOther(codes[index], one.fcode),
      };
    }),
  );
}

const isOther = (stored: string | undefined, named: string) =>
  stored !== undefined && named !== '' && stored !== named;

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
