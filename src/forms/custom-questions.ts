/**
 * The questions that an organization asks about its types of issues and incidents. The server's questions
 * have ids. Those that were added to a record on this device have client keys until the server has read them.
 */
import type { Parameters } from '../core/requests/builders.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { decimal, flag, id, integer, list, record, text } from '../core/text/decode.ts';
import { isNumber } from '../core/text/validators.ts';
import {
  answersTo,
  isEmpty,
  limitIn,
  type Answer,
  type Answers,
  type Question,
} from './question.ts';

export type CustomQuestion = ReturnType<typeof decodeQuestion>;
export type Option = ReturnType<typeof decodeOption>;

const NOT_CHOSEN = { id: '', name: '-- Select a response --' };

const KINDS: Readonly<Record<string, Question['kind']>> = {
  singleLineResponse: 'line',
  textareaResponse: 'text',
  numericResponse: 'number',
  singleAnswerDropdown: 'list',
  singleAnswerRadio: 'radio',
  multipleAnswerCheckbox: 'boxes',
};

export function decodeQuestion(value: unknown) {
  const fields = record(value);
  return {
    ...fields,
    inputId: id(fields['inputId']),
    /** The client key. It stays the same when the server gives the question an id. */
    externalKey: id(fields['externalKey']),
    inputType: text(fields['inputType']),
    text: text(fields['text']),
    isRequired: flag(fields['isRequired']),
    /** If there are choices, the title of one. */
    defaultAnswer: text(fields['defaultAnswer']),
    value: text(fields['value']),
    /** The name of a second parameter, for the short ids of ticked boxes. */
    mpId: text(fields['mpId']),
    enforceMaxChars: flag(fields['enforceMaxChars']),
    maxChars: integer(fields['maxChars']),
    enforceMinNum: flag(fields['enforceMinNum']),
    minNum: text(fields['minNum']),
    enforceMaxNum: flag(fields['enforceMaxNum']),
    maxNum: text(fields['maxNum']),
    options: list(fields['options'], decodeOption),
    checkboxes: list(fields['checkboxes'], decodeOption),
  };
}

export function decodeOption(value: unknown) {
  const fields = record(value);
  return {
    ...fields,
    id: id(fields['id']),
    externalKey: id(fields['externalKey']),
    title: text(fields['title']),
    dispName: text(fields['dispName']),
    selected: flag(fields['selected']),
  };
}

/** Names a question in drafts: by its client key, if it has one, since that stays when it gets an id. */
export const nameOf = ({ externalKey, inputId }: CustomQuestion) => externalKey || inputId;
export const nameOfOption = ({ externalKey, id }: Option) => externalKey || id;

const kindOf = ({ inputType }: CustomQuestion) => KINDS[inputType] ?? 'caption';

/** The choices: only one of the two lists is filled. */
const optionsOf = ({ options, checkboxes }: CustomQuestion) => [...options, ...checkboxes];

export function questionsOf(questions: readonly CustomQuestion[]): readonly Question[] {
  return questions.map((question, index) =>
    questionOf(question, `${index + 1}. ${question.text}`, STRINGS.QUESTION + (index + 1)),
  );
}

/** A single question with this label; `name` is used in messages about its answer. */
export function questionOf(question: CustomQuestion, label: string, name: string): Question {
  const kind = kindOf(question);
  const choices = optionsOf(question).map((option) => ({
    id: nameOfOption(option),
    name: option.dispName || option.title,
  }));
  return {
    id: nameOf(question),
    field: question.inputId,
    kind,
    label,
    isRequired: question.isRequired,
    longest: longestOf(question),
    lowest: question.enforceMinNum ? decimal(question.minNum, -Infinity) : undefined,
    choices: kind === 'list' ? [NOT_CHOSEN, ...choices] : choices,
    answer: savedAnswer(question),
    faultIn: (answer) => faultIn(question, name, answer),
  };
}

const longestOf = ({ enforceMaxChars, maxChars }: CustomQuestion) =>
  enforceMaxChars ? limitIn(maxChars) : undefined;

function savedAnswer(question: CustomQuestion): Answer {
  const selected = optionsOf(question)
    .filter((option) => option.selected)
    .map(nameOfOption);
  if (kindOf(question) === 'boxes') return selected;
  if (optionsOf(question).length > 0) return selected.slice(-1);
  return question.value === '' ? [] : [question.value];
}

function faultIn(question: CustomQuestion, name: string, answer: Answer): string | undefined {
  const kind = kindOf(question);
  if (kind === 'caption') return undefined;
  const [text = ''] = answer;
  const isText = kind === 'line' || kind === 'text';
  if (isText && text.length > (longestOf(question) ?? Infinity)) {
    return STRINGS.RESPONSE_FOR + name + STRINGS.TOO_LONG;
  }
  if (isEmpty(answer)) return question.isRequired ? name + STRINGS.IS_REQUIRED : undefined;
  if (kind !== 'number') return undefined;
  const { enforceMinNum, minNum, enforceMaxNum, maxNum } = question;
  if (!isNumber(text)) return name + STRINGS.MUST_BE_NUMBER;
  const number = Number(text);
  if (enforceMinNum && number < decimal(minNum, -Infinity)) {
    return name + STRINGS.CAN_NOT_BE_LESS + minNum;
  }
  if (enforceMaxNum && number > decimal(maxNum, Infinity)) {
    return name + STRINGS.CAN_NOT_BE_GREATER + maxNum;
  }
  return undefined;
}

/** The questions with their answers filled in, to store them on the record. */
export function questionsWithAnswers(
  questions: readonly CustomQuestion[],
  answers: Answers,
): CustomQuestion[] {
  return questions.map((question) => {
    const answer = answers[nameOf(question)] ?? [];
    const select = (option: Option) => ({
      ...option,
      selected: answer.includes(nameOfOption(option)),
    });
    return {
      ...question,
      value: optionsOf(question).length > 0 ? '' : plain(question, answer),
      options: question.options.map(select),
      checkboxes: question.checkboxes.map(select),
    };
  });
}

/**
 * The answers as parameters, by the ids of their questions. Those without an id from the server are in
 * `answerJSON`.
 */
export function answerParameters(
  questions: readonly CustomQuestion[],
  answers: Answers,
): Parameters {
  const answered = questions
    .map((question) => ({ question, values: valuesOf(question, answers) }))
    // An unanswered radio button is not sent.
    .filter(({ question, values }) => kindOf(question) !== 'radio' || !isEmpty(values))
    .filter(({ question }) => kindOf(question) !== 'caption');
  const isNew = ({ question }: (typeof answered)[number]) => isClientKey(question.inputId);
  const entries = answered.filter(isNew).map(({ question, values }) => ({
    questionType: question.inputType,
    externalMapping: question.inputId,
    externalAnswer: values,
  }));
  const parameters = answered
    .filter((one) => !isNew(one))
    .map(({ question, values }) => parametersOf(question, values));
  return {
    ...(Object.assign({}, ...parameters) as Parameters),
    ...(entries.length > 0 && { answerJSON: JSON.stringify(entries) }),
  };
}

/**
 * The record's present answers, for a change that sends all of them. Undefined if the change names the
 * questions by their client keys: by the server's ids they would be sent a second time.
 */
export function presentAnswers(
  { answerJSON, templateJSON }: Parameters,
  questions: readonly CustomQuestion[],
): Parameters | undefined {
  if (answerJSON || templateJSON) return undefined;
  return answerParameters(questions, answersTo(questionsOf(questions), {}));
}

/** Whether it is a client key: WOF in work orders, INCF in incidents. */
const isClientKey = (id: string) => /^(WOF|INCF)/.test(id);

function parametersOf(question: CustomQuestion, values: Answer): Parameters {
  const { inputId, mpId } = question;
  if (kindOf(question) !== 'boxes') return { [inputId]: values.join('') };
  return {
    // To the server, a comma is the end of an id.
    [inputId]: values.map((id) => id.replaceAll(',', '%2C')),
    ...(values.length > 0 && { [mpId]: values.map((id) => id.split('|')[0]!) }),
  };
}

/**
 * An answer as it is sent. Ticked boxes are a list of ids, which may be empty; all others are one text or id,
 * '' for none.
 */
export function valuesOf(question: CustomQuestion, answers: Answers): Answer {
  const answer = answers[nameOf(question)] ?? [];
  const chosen = optionsOf(question)
    .filter((option) => answer.includes(nameOfOption(option)))
    .map(({ id }) => id);
  if (kindOf(question) === 'boxes') return chosen;
  return [optionsOf(question).length > 0 ? (chosen[0] ?? '') : plain(question, answer)];
}

/** The text; a number in its shortest form. */
function plain(question: CustomQuestion, [text = '']: Answer): string {
  return kindOf(question) === 'number' && text !== '' ? String(Number(text)) : text;
}
