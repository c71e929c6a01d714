/**
 * When the server has created a record that was made on this device, its questions and choices get new ids.
 * Drafts and photos refer to them by client keys, which are copied to the server's questions here. If the
 * server doesn't send the keys back, a question is recognized by its place and text.
 */
import type { Fields } from '../core/text/decode.ts';
import { readsAlike } from '../core/text/markup.ts';
import type { CustomQuestion, Option } from './custom-questions.ts';

/** Questions and choices of inspections have two keys each. */
const QUESTION_KEYS = ['externalKey', 'externalAnswerIdKey'];
const CHOICE_KEYS = ['externalKey', 'promptExternalKey'];

export function keepKeys<Q extends CustomQuestion>(questions: readonly Q[], before: readonly Q[]) {
  return questions.map((question, index): Q => {
    const { externalKey: key, text } = question;
    const known =
      before.find((one) => key && one.externalKey === key) ??
      [before[index]].find((one) => one && readsAlike(one.text, text));
    if (!known) return question;
    return {
      ...question,
      ...keysFrom(known, question, QUESTION_KEYS),
      options: choicesWithKeys(question.options, known.options),
      checkboxes: choicesWithKeys(question.checkboxes, known.checkboxes),
    };
  });
}

function choicesWithKeys(choices: readonly Option[], before: readonly Option[]): Option[] {
  return choices.map((choice, index) => {
    const known = before[index];
    if (!known || !readsAlike(known.title, choice.title)) return choice;
    return { ...choice, ...keysFrom(known, choice, CHOICE_KEYS) };
  });
}

/** The keys that the server's copy lacks. */
function keysFrom(known: Fields, fresh: Fields, names: readonly string[]): Fields {
  const missing = names.filter((name) => !fresh[name] && known[name]);
  return Object.fromEntries(missing.map((name) => [name, known[name]]));
}
