/**
 * Finds the answers that the user has changed. Only these are sent, so that no answer of a colleague is
 * overwritten.
 */
import { nameOf, questionsWithAnswers } from '../../forms/custom-questions.ts';
import { answersTo, openedBy, type Answer, type Answers } from '../../forms/question.ts';
import type { Choice, InspectionQuestion } from '../question.ts';
import { isPhoto, isScan, promptOf, type Asked } from './asked.ts';

const PHOTO: Answer = ['photo'];

/** The name under which the position of a scan is stored beside its answer: latitude and longitude. */
export const positionOf = (name: string) => `${name}_position`;

/** The full answers, with texts and position, to all questions where the user has entered anything. */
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

/** The questions with these answers filled in. Questions without one stay as they are. */
export function withAnswers(
  questions: readonly InspectionQuestion[],
  answers: Answers,
): InspectionQuestion[] {
  return questions.map((question) => {
    const answer = answers[nameOf(question)];
    if (!answer) return question;
    const [answered] = questionsWithAnswers([question], answers) as [InspectionQuestion];
    const withPrompt = (choice: Choice): Choice => ({
      ...choice,
      promptValue: answers[promptOf(choice)]?.[0] ?? choice.promptValue,
    });
    return {
      ...answered,
      ...(isScan(question) && { value: answer.join(';') }),
      options: answered.options.map(withPrompt),
      checkboxes: answered.checkboxes.map(withPrompt),
    };
  });
}
