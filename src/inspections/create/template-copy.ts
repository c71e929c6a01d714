/**
 * A template on its way to being an inspection. It goes to the server with a key for everything that will
 * get a number there; until those are known here, the new inspection is answered by the keys.
 */
import type { Choice, InspectionQuestion } from '../question.ts';
import type { Template } from '../templates.ts';

const newKey = (letters: 'SSS' | 'AAA') => `${letters}${Math.random()}${letters}`;

const forEachChoice = (
  question: InspectionQuestion,
  change: (choice: Choice) => Choice,
): InspectionQuestion => ({
  ...question,
  options: question.options.map(change),
  checkboxes: question.checkboxes.map(change),
});

function withKey(choice: Choice): Choice {
  const keyed = { ...choice, externalKey: newKey('SSS') };
  if (!choice.hasPrompt) return keyed;
  const promptId = newKey('SSS');
  return Object.assign(keyed, { promptId, promptExternalKey: promptId, promptValue: '' });
}

function unanswered(question: InspectionQuestion): InspectionQuestion {
  return forEachChoice({ ...question, externalKey: newKey('SSS'), value: '' }, withKey);
}

export function copyOf(template: Template): Template {
  return {
    ...template,
    headerQuestions: template.headerQuestions.map(unanswered),
    bodyQuestions: template.bodyQuestions.map((question) => {
      const answerId = newKey('AAA');
      const keys = { answerId, externalAnswerIdKey: answerId, answerExternalKey: answerId };
      return Object.assign(unanswered(question), keys);
    }),
  };
}

/** The questions of a copy as the new inspection has them. That one doesn't apply is said in one way everywhere. */
export function goByKeys(questions: readonly InspectionQuestion[]): InspectionQuestion[] {
  return questions.map((question) =>
    forEachChoice({ ...question, inputId: question.externalKey }, (choice) =>
      choice.allowNA ? choice : { ...choice, id: choice.externalKey },
    ),
  );
}
