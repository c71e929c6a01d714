/** What is wrong with the answers of an inspection, what is missing, and how far a section is. */
import { STRINGS } from '../../core/strings/strings.ts';
import { nameOfOption } from '../../forms/custom-questions.ts';
import { answerTo, faultAmong, isEmpty, type Answers } from '../../forms/question.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import type { Section } from '../inspection.ts';
import type { InspectionQuestion } from '../question.ts';
import { choicesOf, isPhoto, isScan, type Asked } from './asked.ts';

/** Where a photo of it is taken, and its place scanned. */
export const photoButtonOf = ({ answerId }: InspectionQuestion) => `takePhoto_${answerId}`;
export const scanButtonOf = ({ inputId }: InspectionQuestion) => `scanQr_${inputId}`;

/** Whether the question, or a choice that was made, asks for a photo and there is none. */
export function lacksPhoto({ question, shown, photos }: Asked, entered: Answers): boolean {
  if (photos?.length !== 0) return false;
  const answer = answerTo(shown, entered);
  return (
    question.isPhotoRequired ||
    choicesOf(question).some(
      (choice) => choice.promptPhotoRequired && answer.includes(nameOfOption(choice)),
    )
  );
}

function isAnswered({ question, shown, photos }: Asked, entered: Answers): boolean {
  return isPhoto(question) ? photos?.length !== 0 : !isEmpty(answerTo(shown, entered));
}

/** What the user has to mend before answers are saved; that some are missing is no fault yet. */
export const wrongAmong = (asked: readonly Asked[], entered: Answers): Fault | undefined =>
  faultAmong(
    asked.map(({ shown }) => shown),
    entered,
  );

/** What keeps an inspection from its end. */
export function missingAmong(asked: readonly Asked[], entered: Answers): Fault | undefined {
  for (const one of asked) {
    const field = missingField(one, entered);
    if (field) return { text: STRINGS.ANSWER_ALL_REQUIRED, field };
  }
  return undefined;
}

function missingField(one: Asked, entered: Answers): string | undefined {
  const { question, shown } = one;
  if (shown.isRequired && shown.kind !== 'caption' && !isAnswered(one, entered)) {
    if (isPhoto(question)) return photoButtonOf(question);
    return isScan(question) ? scanButtonOf(question) : shown.field;
  }
  return lacksPhoto(one, entered) ? photoButtonOf(question) : undefined;
}

export type Progress = Pick<Section, 'savedQuestions' | 'allQuestions' | 'sectionComplete'>;

export function progressOf(asked: readonly Asked[], entered: Answers = {}): Progress {
  const isDone = (one: Asked) => isAnswered(one, entered) && !lacksPhoto(one, entered);
  return {
    savedQuestions: asked.filter(isDone).length,
    allQuestions: asked.length,
    sectionComplete: !missingAmong(asked, entered),
  };
}
