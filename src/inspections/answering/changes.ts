/** The writes for answers: what is sent to the server, and how the inspection and its sections change. */
import { CLOSE } from '../../core/queue/touched-parts.ts';
import { nameOf } from '../../forms/custom-questions.ts';
import { sayAnswers, type Answers } from '../../forms/question.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { StoreOps } from '../../core/store/store.ts';
import type { Write } from '../../records/save.ts';
import type { Inspection, Section } from '../inspection.ts';
import { sectionQuestions } from '../repository.ts';
import { progressOf } from './checks.ts';
import { GENERAL, type AskedSection } from './sections.ts';
import { withAnswers } from './changed.ts';
import { answerParameters } from './parameters.ts';

/** A section with its changed answers. */
export interface Answered {
  readonly section: AskedSection;
  readonly answers: Answers;
}

export interface Saved {
  readonly write: Write<Inspection>;
  readonly alongside: StoreOps;
}

export function saveAnswers(
  inspection: Inspection,
  answered: readonly Answered[],
  pending: string = STRINGS.UPD_ANSW_PENDING,
): Saved {
  const answers = Object.assign({}, ...answered.map((one) => one.answers)) as Answers;
  const questions = answered.flatMap(({ section }) =>
    section.asked.map(({ question }) => question),
  );
  return {
    write: {
      parameters: { ...answerParameters(questions, answers), fsbmt: 'submitAnswers' },
      touches: questions
        .map(nameOf)
        .filter((name) => answers[name])
        .map((name) => `answer ${name}` as const),
      formValues: answered.flatMap(({ section }) =>
        sayAnswers(
          section.asked.map(({ shown }) => shown),
          answers,
        ),
      ),
      change: (stored) =>
        answered.reduce((before, { section }) => withProgress(before, section, answers), {
          ...stored,
          headerQuestions: withAnswers(stored.headerQuestions, answers),
          bodyQuestions: withAnswers(stored.bodyQuestions, answers),
        }),
      pending,
    },
    alongside: answered.flatMap(({ section }) => changeStored(inspection, section, answers)),
  };
}

/**
 * Changes a section that is stored separately. It loses its change code: the next one that the server gives
 * stems from the user's own change.
 */
export function changeStored(
  inspection: Inspection,
  { id, isBehind }: AskedSection,
  answers: Answers = {},
): StoreOps {
  if (!inspection.isDynamicInspection || id === GENERAL) return [];
  return sectionQuestions.change(inspection.serviceRequestId, id, (kept) => ({
    ...kept,
    isBehind,
    sectionQuestions: withAnswers(kept.sectionQuestions, answers),
  }));
}

/** Turns a write for answers into the one that completes the inspection. */
export function asCompletion({ write, alongside }: Saved): Saved {
  const { parameters, touches, change } = write;
  return {
    alongside,
    write: {
      parameters: { ...parameters, fsbmt: 'submitAnswersComplete' },
      touches: [CLOSE, touches].flat(),
      dependsOn: ['answer', 'photo', 'labor', 'material'],
      // Its answers have arrived with a call of their own.
      onConflict: 'drop',
      change: (stored, at) => ({ ...change!(stored, at), status: 'Pending Completion' }),
      pending: STRINGS.INSP_COMPLETION_PENDING,
    },
  };
}

/** Updates the progress of a section on the inspection's record. */
export function withProgress(
  inspection: Inspection,
  { id, asked, isBehind }: AskedSection,
  answers: Answers = {},
): Inspection {
  const progress = progressOf(asked, answers);
  const update = (one: Section): Section => ({
    ...one,
    ...progress,
    // The device lacks some answers of colleagues: the progress can't have become less.
    ...(isBehind && {
      savedQuestions: Math.max(one.savedQuestions, progress.savedQuestions),
      sectionComplete: one.sectionComplete || progress.sectionComplete,
    }),
  });
  return {
    ...inspection,
    sections: inspection.sections.map((one) => (one.sectionId === id ? update(one) : one)),
  };
}
