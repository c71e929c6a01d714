/**
 * Copies a template into a new inspection. Whatever will get an id from the server is sent with a client key.
 * Until the ids are known, answers use these keys.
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

/**
 * The questions of the new inspection. Their client keys stand in for the ids, except for choices that say
 * that a question doesn't apply: the server knows them by one id everywhere.
 */
export function withKeysAsIds(questions: readonly InspectionQuestion[]): InspectionQuestion[] {
  return questions.map((question) =>
    forEachChoice({ ...question, inputId: question.externalKey }, (choice) =>
      choice.allowNA ? choice : { ...choice, id: choice.externalKey },
    ),
  );
}
