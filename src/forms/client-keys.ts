/**
 * The questions of a record that was made here get other ids with its number, and so do their choices. By
 * their client keys what is typed or taken finds them again; where the server doesn't send those back, a
 * question is known by its index and text.
 */
import type { Fields } from '../core/text/decode.ts';
import { readsAlike } from '../core/text/markup.ts';
import type { CustomQuestion, Option } from './custom-questions.ts';

/** Those of inspections have two each. */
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

/** Those that the newer one lacks. */
function keysFrom(known: Fields, fresh: Fields, names: readonly string[]): Fields {
  const missing = names.filter((name) => !fresh[name] && known[name]);
  return Object.fromEntries(missing.map((name) => [name, known[name]]));
}
