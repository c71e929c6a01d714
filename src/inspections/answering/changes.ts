/** What becomes of an inspection with its answers: what the server is told, and how its questions change. */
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

/** A section with what is new in it. */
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
  const beside = answered.filter(
    ({ section }) => inspection.isDynamicInspection && section.id !== GENERAL,
  );
  return {
    write: {
      parameters: { ...answerParameters(questions, answers), fsbmt: 'submitAnswers' },
      touches: questions
        .map(nameOf)
        .filter((name) => answers[name])
        .map((name) => `answer ${name}`),
      formValues: answered.flatMap(({ section }) =>
        sayAnswers(
          section.asked.map(({ shown }) => shown),
          answers,
        ),
      ),
      change: (stored) =>
        answered.reduce((before, { section }) => mark(before, section, answers), {
          ...stored,
          headerQuestions: withAnswers(stored.headerQuestions, answers),
          bodyQuestions: withAnswers(stored.bodyQuestions, answers),
        }),
      pending,
    },
    alongside: beside.flatMap(({ section }) =>
      sectionQuestions.change(inspection.serviceRequestId, section.id, (kept) => ({
        ...kept,
        isBehind: section.isBehind,
        sectionQuestions: withAnswers(kept.sectionQuestions, answers),
      })),
    ),
  };
}

/** Whatever has been answered, the inspection is over then. */
export function complete({ write, alongside }: Saved): Saved {
  const { parameters, touches, change } = write;
  return {
    alongside,
    write: {
      parameters: { ...parameters, fsbmt: 'submitAnswersComplete' },
      touches: [CLOSE, touches].flat(),
      dependsOn: ['answer', 'photo', 'labor', 'material'],
      change: (stored, at) => ({ ...change!(stored, at), status: 'Pending Completion' }),
      pending: STRINGS.INSP_COMPLETION_PENDING,
    },
  };
}

/** Says on the record of a dynamic inspection how far a section is. */
export function mark(
  inspection: Inspection,
  { id, asked, isBehind }: AskedSection,
  answers: Answers = {},
): Inspection {
  const now = progressOf(asked, answers);
  const take = (one: Section): Section => ({
    ...one,
    ...now,
    // What colleagues have answered there counts, too.
    ...(isBehind && {
      savedQuestions: Math.max(one.savedQuestions, now.savedQuestions),
      sectionComplete: one.sectionComplete || now.sectionComplete,
    }),
  });
  return {
    ...inspection,
    sections: inspection.sections.map((one) => (one.sectionId === id ? take(one) : one)),
  };
}
