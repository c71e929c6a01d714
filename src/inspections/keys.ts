/**
 * The questions of an inspection that was made here get other ids with its number, and so do their answers
 * and choices. By their client keys what is typed or taken finds them again; where the server doesn't send
 * those back, a question is known by its place and text.
 */
import type { Inspection } from './inspection.ts';
import type { Choice, InspectionQuestion } from './question.ts';

export function withKeys(fresh: Inspection, before: Inspection): Inspection {
  return {
    ...fresh,
    headerQuestions: keyed(fresh.headerQuestions, before.headerQuestions),
    bodyQuestions: keyed(fresh.bodyQuestions, before.bodyQuestions),
  };
}

function keyed(
  questions: readonly InspectionQuestion[],
  before: readonly InspectionQuestion[],
): InspectionQuestion[] {
  return questions.map((question, place) => {
    const { externalKey: key, text } = question;
    const known =
      before.find((one) => key && one.externalKey === key) ??
      [before[place]].find((one) => one?.text === text);
    if (!known) return question;
    return {
      ...question,
      externalKey: key || known.externalKey,
      externalAnswerIdKey: question.externalAnswerIdKey || known.externalAnswerIdKey,
      options: keyedChoices(question.options, known.options),
      checkboxes: keyedChoices(question.checkboxes, known.checkboxes),
    };
  });
}

function keyedChoices(choices: readonly Choice[], before: readonly Choice[]): Choice[] {
  return choices.map((choice, place) => {
    const known = before[place];
    if (known?.title !== choice.title) return choice;
    return {
      ...choice,
      externalKey: choice.externalKey || known.externalKey,
      promptExternalKey: choice.promptExternalKey || known.promptExternalKey,
    };
  });
}
