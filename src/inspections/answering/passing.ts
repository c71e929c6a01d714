/**
 * Answers questions with Pass, all at once. Where colleagues have answered before the call is sent, their
 * answers win.
 */
import type { Parameters } from '../../core/requests/builders.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { nameOfOption } from '../../forms/custom-questions.ts';
import { answersTo, answerTo, isEmpty, openedBy, type Answers } from '../../forms/question.ts';
import type { Inspection } from '../inspection.ts';
import type { InspectionQuestion } from '../question.ts';
import { askedOf, choicesOf, type Asked } from './asked.ts';
import { saveAnswers, type Answered, type Saved } from './changes.ts';

interface Passing {
  readonly answers: Answers;
  /** Whether the question has another answer, saved or only typed. */
  readonly isOther: boolean;
}

/** The questions that can be answered with Pass and aren't yet, each with that answer. */
export function passesAmong(asked: readonly Asked[], entered: Answers): readonly Passing[] {
  return asked.flatMap(({ question, shown }) => {
    const pass = question.options.findLast(({ title }) => title === 'Pass');
    if (question.inputType !== 'singleAnswerRadio' || !pass) return [];
    const passed = [nameOfOption(pass)];
    const isPassed = (answer: readonly string[]) => answer.join() === passed.join();
    const current = answerTo(shown, entered);
    if (isPassed(current) && isPassed(shown.answer)) return [];
    // Texts that were typed for another choice are cleared.
    const otherPrompts = openedBy(shown).filter((one) => !openedBy(shown, passed).includes(one));
    const cleared = Object.fromEntries(otherPrompts.map(({ id }) => [id, ['']]));
    return {
      answers: answersTo([shown], { ...cleared, [shown.id]: passed }),
      isOther: !isEmpty(current) && !isPassed(current),
    };
  });
}

export function pass(inspection: Inspection, passed: readonly Answered[]): Saved {
  const { write, alongside } = saveAnswers(inspection, passed, STRINGS.PASS_ALL_PENDING);
  const questions = passed.flatMap(({ section }) => section.asked.map(({ question }) => question));
  const serverWins = unanswered(questions, write.parameters);
  const [{ section }] = passed as [Answered];
  return {
    alongside,
    write: {
      ...write,
      serverWins: inspection.isDynamicInspection ? { ...serverWins, qsid: section.id } : serverWins,
    },
  };
}

/** The parameters without those of questions that have an answer already. */
export function unanswered(
  questions: readonly InspectionQuestion[],
  parameters: Parameters,
): Parameters {
  const answered = questions.filter((question) => !isEmpty(askedOf(question).shown.answer));
  const names = answered.flatMap((question) => [
    question.inputId,
    ...choicesOf(question).map(({ promptId }) => promptId),
  ]);
  return Object.fromEntries(Object.entries(parameters).filter(([name]) => !names.includes(name)));
}
