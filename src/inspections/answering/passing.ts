/**
 * What Pass All answers, and what it leaves alone: while it waits to be sent colleagues may answer, too, and
 * none of that is taken back.
 */
import { CONST } from '../../core/constants.ts';
import type { Rebaser } from '../../core/queue/sending/rebase.ts';
import { getReadReq, type Parameters } from '../../core/requests/builders.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { list, record } from '../../core/text/decode.ts';
import { nameOfOption } from '../../forms/custom-questions.ts';
import { answersTo, answerTo, isEmpty, openedBy, type Answers } from '../../forms/question.ts';
import { referenceParameters, serviceRequest } from '../../records/reference.ts';
import type { Inspection } from '../inspection.ts';
import { decodeQuestion, type InspectionQuestion } from '../question.ts';
import { askedOf, choicesOf, type Asked } from './asked.ts';
import { saveAnswers, type Answered, type Saved } from './changes.ts';

interface Passing {
  readonly answers: Answers;
  /** The question has another answer, saved or only typed. */
  readonly isOther: boolean;
}

/** Whatever can be answered with that, and isn't yet. */
export function passesAmong(asked: readonly Asked[], entered: Answers): readonly Passing[] {
  return asked.flatMap(({ question, shown }) => {
    const pass = question.options.findLast(({ title }) => title === 'Pass');
    if (question.inputType !== 'singleAnswerRadio' || !pass) return [];
    const passed = [nameOfOption(pass)];
    const isPassed = (answer: readonly string[]) => answer.join() === passed.join();
    const now = answerTo(shown, entered);
    if (isPassed(now) && isPassed(shown.answer)) return [];
    // What was typed to another choice goes with it.
    const words = openedBy(shown).filter((one) => !openedBy(shown, passed).includes(one));
    const none = Object.fromEntries(words.map(({ id }) => [id, ['']]));
    return {
      answers: answersTo([shown], { ...none, [shown.id]: passed }),
      isOther: !isEmpty(now) && !isPassed(now),
    };
  });
}

export function pass(inspection: Inspection, passed: readonly Answered[]): Saved {
  const { write, alongside } = saveAnswers(inspection, passed, STRINGS.PASS_ALL_PENDING);
  const questions = passed.flatMap(({ section }) => section.asked.map(({ question }) => question));
  const yielding = unanswered(questions, write.parameters);
  const [{ section }] = passed as [Answered];
  return {
    alongside,
    write: {
      ...write,
      serverWins: inspection.isDynamicInspection ? { ...yielding, qsid: section.id } : yielding,
    },
  };
}

/** Without what is told to questions that have an answer. */
function unanswered(questions: readonly InspectionQuestion[], told: Parameters): Parameters {
  const answered = questions.filter((question) => !isEmpty(askedOf(question).shown.answer));
  const names = answered.flatMap((question) => [
    question.inputId,
    ...choicesOf(question).map(({ promptId }) => promptId),
  ]);
  return Object.fromEntries(Object.entries(told).filter(([name]) => !names.includes(name)));
}

/** The questions of a dynamic inspection are asked for by their section. */
export const rebaser: Rebaser = {
  request: (id, { qsid }) => ({
    ...getReadReq({
      qorBT: 'OB',
      json: 'T',
      subTT: qsid ? 'GetSectionQuestions' : 'InspectionsList',
      ...referenceParameters(serviceRequest(id)),
      ...(qsid && { qsid }),
    }),
    timeout: CONST.HALF_MINUTE,
  }),
  parametersFrom({ data, sectionQuestions }, _, told) {
    const [inspection] = list(data, record);
    const questions = sectionQuestions ?? inspection?.['bodyQuestions'];
    return questions ? unanswered(list(questions, decodeQuestion), told) : undefined;
  },
};
