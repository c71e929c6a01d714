/**
 * The sections of an inspection with their questions. A classic inspection has them on its record, a dynamic
 * one stores them separately. The questions about the whole inspection are the first section.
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
  /** '' if it has none. */
  readonly name: string;
  /** The parent, such as the floor of a suite; '' if there is none. */
  readonly parentId: string;
  readonly parentName: string;
  readonly asked: readonly Asked[];
  /**
   * Whether colleagues have answered there since its questions were loaded. Then the record has the newer
   * progress.
   */
  readonly isBehind: boolean;
}

/** The id of the section about the whole inspection. It is part of the keys of stored drafts. */
export const GENERAL = 'whole';

export function nameOfSection(
  { name, parentName }: Pick<AskedSection, 'name' | 'parentName'>,
  { isDynamicInspection }: Inspection,
): string {
  const names = isDynamicInspection ? [parentName, name] : [name];
  return names.filter(Boolean).join(' / ') || STRINGS.SECTION_WITHOUT_NAME;
}

/** The sections on the record. */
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

/** All sections. `missing` are those whose questions are not on the device. */
export async function allSections(inspection: Inspection) {
  const separate = inspection.isDynamicInspection ? inspection.sections : [];
  const read = await readSections(inspection, separate);
  return {
    sections: [
      ...(await sectionsOf(inspection)),
      ...read.filter((section) => section !== undefined),
    ],
    missing: separate.filter((_, index) => !read[index]),
  };
}

/** Reads sections that are stored separately; undefined for each whose questions are not on the device. */
export async function readSections(
  inspection: Inspection,
  sections: readonly Section[],
): Promise<readonly (AskedSection | undefined)[]> {
  const { serviceRequestId } = inspection;
  // A section that was answered on this device has no change code.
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
        isBehind: kept.isBehind || isOutdated(codes[index], one.fcode),
      };
    }),
  );
}

const isOutdated = (stored: string | undefined, listed: string) =>
  stored !== undefined && listed !== '' && stored !== listed;

function askAll(
  { isEquipmentInspection }: Inspection,
  questions: readonly InspectionQuestion[],
): Promise<readonly Asked[]> {
  return Promise.all(
    questions.map(async (question, index) => {
      // Only questions about a machine show their steps.
      const asked = isEquipmentInspection ? question : { ...question, subText: '' };
      return askedOf(asked, index + 1, await filesOfRecord(filesOf(question)));
    }),
  );
}

/** The answer in the shape of a record, to find its files. */
export const filesOf = ({ answerId, externalAnswerIdKey, documents }: InspectionQuestion) => ({
  serviceRequestId: answerId,
  externalMapping: externalAnswerIdKey,
  numberedAs: 'answer',
  documents,
});
