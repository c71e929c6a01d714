/** Checks the answers of an inspection: what is wrong, what is missing, and how complete a section is. */
import { STRINGS } from '../../core/strings/strings.ts';
import { nameOfOption } from '../../forms/custom-questions.ts';
import { answerTo, faultAmong, isEmpty, type Answer, type Answers } from '../../forms/question.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import type { Section } from '../inspection.ts';
import type { InspectionQuestion } from '../question.ts';
import { choicesOf, isPhoto, isScan, type Asked } from './asked.ts';

/** The ids of the buttons that take a question's photo and scan its code. */
export const photoButtonOf = ({ answerId }: InspectionQuestion) => `takePhoto_${answerId}`;
export const scanButtonOf = ({ inputId }: InspectionQuestion) => `scanQr_${inputId}`;

/** Whether the question or a chosen answer requires a photo, and there is none. */
export function lacksPhoto({ question, photos }: Asked, answer: Answer): boolean {
  if (photos?.length !== 0) return false;
  return (
    question.isPhotoRequired ||
    choicesOf(question).some(
      (choice) => choice.promptPhotoRequired && answer.includes(nameOfOption(choice)),
    )
  );
}

const isAnswered = ({ question, photos }: Asked, answer: Answer) =>
  isPhoto(question) ? photos?.length !== 0 : !isEmpty(answer);

/** The first answer that can't be saved as it is. A missing one can. */
export const wrongAmong = (asked: readonly Asked[], entered: Answers): Fault | undefined =>
  faultAmong(
    asked.map(({ shown }) => shown),
    entered,
  );

/** The first missing answer or photo without which the inspection can't be completed. */
export function missingAmong(asked: readonly Asked[], entered: Answers): Fault | undefined {
  for (const one of asked) {
    const fault = missingIn(one, entered);
    if (fault) return fault;
  }
  return undefined;
}

function missingIn(one: Asked, entered: Answers): Fault | undefined {
  const { question, shown } = one;
  const answer = answerTo(shown, entered);
  if (shown.isRequired && shown.kind !== 'caption' && !isAnswered(one, answer)) {
    const text = STRINGS.ANSWER_ALL_REQUIRED;
    if (isPhoto(question)) return { text, field: photoButtonOf(question) };
    return { text, field: isScan(question) ? scanButtonOf(question) : shown.field };
  }
  return lacksPhoto(one, answer)
    ? { text: STRINGS.UPL_IMG_FOR_QUESTION, field: photoButtonOf(question) }
    : undefined;
}

type Progress = Pick<Section, 'savedQuestions' | 'allQuestions' | 'sectionComplete'>;

export function progressOf(asked: readonly Asked[], entered: Answers = {}): Progress {
  const isDone = (one: Asked) => {
    const answer = answerTo(one.shown, entered);
    return isAnswered(one, answer) && !lacksPhoto(one, answer);
  };
  return {
    savedQuestions: asked.filter(isDone).length,
    allQuestions: asked.length,
    sectionComplete: !missingAmong(asked, entered),
  };
}
