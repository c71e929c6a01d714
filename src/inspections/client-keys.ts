/** Keeps unsaved answers and photos with their questions when the server gives a new inspection its ids. */
import { keepKeys } from '../forms/client-keys.ts';
import { nameOf } from '../forms/custom-questions.ts';
import type { Inspection } from './inspection.ts';
import type { InspectionQuestion } from './question.ts';

export const withClientKeys = (fresh: Inspection, before: Inspection): Inspection => ({
  ...fresh,
  headerQuestions: keepKeys(fresh.headerQuestions, before.headerQuestions),
  bodyQuestions: keepSections(
    keepKeys(fresh.bodyQuestions, before.bodyQuestions),
    before.bodyQuestions,
  ),
});

/** The server gives new ids to sections, too. On this device they keep the ones that drafts refer to. */
function keepSections(
  fresh: readonly InspectionQuestion[],
  before: readonly InspectionQuestion[],
): InspectionQuestion[] {
  const oldSectionOf = new Map(before.map((question) => [nameOf(question), question.sectionId]));
  const oldIds = new Map(
    fresh.flatMap((question) => {
      const section = oldSectionOf.get(nameOf(question));
      return section === undefined ? [] : [[question.sectionId, section]];
    }),
  );
  return fresh.map((question) => ({
    ...question,
    sectionId: oldIds.get(question.sectionId) ?? question.sectionId,
  }));
}
