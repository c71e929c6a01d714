/** The answers that are saved: those that the user has changed, so that nobody else's are taken back. */
import { nameOf, questionsWithAnswers } from '../../forms/custom-questions.ts';
import { answersTo, openedBy, type Answer, type Answers } from '../../forms/question.ts';
import type { Choice, InspectionQuestion } from '../question.ts';
import { isPhoto, isScan, promptOf, type Asked } from './asked.ts';

const PHOTO: Answer = ['photo'];

/** Where the user was when they scanned the answer, as latitude and longitude, is kept beside it. */
export const positionOf = (name: string) => `${name}_position`;

/** All that is to be said of each question of which anything was entered. */
export function changedAmong(asked: readonly Asked[], entered: Answers): Answers {
  const changed = asked.map(({ question, shown, photos }): Answers => {
    const { id } = shown;
    if (isPhoto(question))
      return photos?.length && question.value !== 'photo' ? { [id]: PHOTO } : {};
    const position = entered[positionOf(id)];
    const names = [id, ...openedBy(shown).map((prompt) => prompt.id)];
    if (!position && names.every((name) => !entered[name])) return {};
    return { ...answersTo([shown], entered), ...(position && { [positionOf(id)]: position }) };
  });
  return Object.assign({}, ...changed) as Answers;
}

/** The questions with these answers, as they are kept; all others stay as they are. */
export function withAnswers(
  questions: readonly InspectionQuestion[],
  answers: Answers,
): InspectionQuestion[] {
  return questions.map((question) => {
    const answer = answers[nameOf(question)];
    if (!answer) return question;
    const [answered] = questionsWithAnswers([question], answers) as [InspectionQuestion];
    const take = (choice: Choice): Choice => ({
      ...choice,
      promptValue: answers[promptOf(choice)]?.[0] ?? choice.promptValue,
    });
    return {
      ...answered,
      ...(isScan(question) && { value: answer.join(';') }),
      options: answered.options.map(take),
      checkboxes: answered.checkboxes.map(take),
    };
  });
}
