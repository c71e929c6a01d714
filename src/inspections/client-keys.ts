/** What is typed or taken for an inspection that was made here stays with its questions when it gets its number. */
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

/** Their sections get other ids, too, but here they go by those that they had. */
function keepSections(
  fresh: readonly InspectionQuestion[],
  before: readonly InspectionQuestion[],
): InspectionQuestion[] {
  const sectionOf = new Map(before.map((question) => [nameOf(question), question.sectionId]));
  const known = new Map(
    fresh.flatMap((question) => {
      const section = sectionOf.get(nameOf(question));
      return section === undefined ? [] : [[question.sectionId, section]];
    }),
  );
  return fresh.map((question) => ({
    ...question,
    sectionId: known.get(question.sectionId) ?? question.sectionId,
  }));
}
