/**
 * A question as the user meets it, whatever kind of form it stands in. Each kind turns its own
 * questions into these; the view, the checks and the draft know no others.
 */
import type { FormValues } from '../core/queue/write.ts';
import { integer, type Named } from '../core/text/decode.ts';
import { withoutMarkup } from '../core/text/markup.ts';
import type { Fault } from '../kit/controls/fault.ts';

/** What was typed, or the ids of the choices; nothing while it is unanswered. A tick is TICKED. */
export type Answer = readonly string[];
export const TICKED: Answer = ['true'];
/** By the question's id. */
export type Answers = Readonly<Record<string, Answer>>;

/** A date is a text, such as 08/15/2016, a time 01:05 PM, and a moment has both. */
export type Kind =
  | 'line'
  | 'text'
  | 'number'
  | 'phone'
  | 'date'
  | 'time'
  | 'moment'
  | 'tick'
  | 'list'
  | 'radio'
  | 'boxes'
  | 'hidden'
  | 'caption';

/** One to choose from. */
interface Choice extends Named {
  /** What is asked once it is chosen: an answer of its own, told whether or not it is shown. */
  readonly opens?: Question | undefined;
}

export interface Question {
  readonly id: string;
  /** The id of its field on the page. */
  readonly field: string;
  readonly kind: Kind;
  /** It may carry markup, and so may the names of its choices. */
  readonly label: string;
  /** What has to be known to answer it, with markup, too. */
  readonly note?: string | undefined;
  readonly isRequired: boolean;
  /** It is shown in words among the others. */
  readonly isReadOnly?: boolean | undefined;
  /** In characters; undefined for any length. */
  readonly longest?: number | undefined;
  /** Of a number; undefined where it may be below zero. */
  readonly lowest?: number | undefined;
  /** Those of a list begin with the row for no choice. */
  readonly choices: readonly Choice[];
  /** As it was saved, or as it is proposed. */
  readonly answer: Answer;
  /** What the user has to mend in an answer, in words. */
  readonly faultIn: (answer: Answer) => string | undefined;
}

/** The longest text that is allowed. No length is no limit, or nothing could be typed. */
export function limitIn(sent: unknown): number | undefined {
  const length = integer(sent);
  return length > 0 ? length : undefined;
}

const CHOSEN: readonly Kind[] = ['list', 'radio', 'boxes'];

/** Whether it must be answered by a choice, and there is none. */
export const lacksChoices = ({ kind, isRequired, choices, faultIn }: Question): boolean =>
  isRequired &&
  CHOSEN.includes(kind) &&
  choices.every(({ id }) => id === '' || faultIn([id]) !== undefined);

export const isEmpty = (answer: Answer) => answer.join('') === '';

/** Whether anything was answered. */
export const hasAnswers = (answers: Answers) =>
  !Object.values(answers).every((answer) => isEmpty(answer));

/** The answer on screen: what the user has entered goes before what was saved. */
export function answerTo({ id, choices, answer }: Question, entered: Answers): Answer {
  const now = entered[id] ?? answer;
  // What is no longer offered isn't shown either.
  return choices.length > 0
    ? now.filter((one) => choices.some((choice) => choice.id === one))
    : now;
}

export function answersTo(questions: readonly Question[], entered: Answers): Answers {
  const all = questions.flatMap((question) => [question, ...openedBy(question)]);
  return Object.fromEntries(all.map((one) => [one.id, answerTo(one, entered)]));
}

/**
 * What a draft takes of the answers that the user has given. One that is as it was saved is no input: it
 * would hide what others enter from now on.
 */
export function asInput(questions: readonly Question[], given: Answers): Answers {
  const all = questions.flatMap((question) => [question, ...openedBy(question)]);
  const taken = Object.entries(given).map(([id, answer]) => {
    const saved = all.find((question) => question.id === id)?.answer ?? [];
    return [id, saved.join() === answer.join() ? undefined : answer];
  });
  return Object.fromEntries(taken) as Answers;
}

/** What is asked besides, once one of these choices is made; without any, what each of them asks. */
export function openedBy({ choices }: Question, chosen?: Answer): readonly Question[] {
  return choices.flatMap(({ id, opens }) =>
    opens && (!chosen || chosen.includes(id)) ? [opens] : [],
  );
}

/** The first one that the user has to mend. */
export function faultAmong(questions: readonly Question[], answers: Answers): Fault | undefined {
  for (const question of questions) {
    const answer = answerTo(question, answers);
    const text = question.isReadOnly ? undefined : question.faultIn(answer);
    const fault = text
      ? { text, field: question.field }
      : faultAmong(openedBy(question, answer), answers);
    if (fault) return fault;
  }
  return undefined;
}

/** All that is answered, in words. */
export function sayAnswers(questions: readonly Question[], answers: Answers): FormValues {
  return questions
    .flatMap((question) => [question, ...openedBy(question, answers[question.id])])
    .filter(({ id }) => !isEmpty(answers[id] ?? []))
    .map((one) => [withoutMarkup(one.label), sayAnswer({ ...one, answer: answers[one.id]! })]);
}

/** The saved answer in words, for those who may only read it. */
export function sayAnswer(question: Question): string {
  if (question.kind === 'tick') return isEmpty(question.answer) ? 'No' : 'Yes';
  const names = new Map(question.choices.map(({ id, name }) => [id, withoutMarkup(name)]));
  return answerTo(question, {})
    .filter((one) => one !== '')
    .map((one) => names.get(one) ?? one)
    .join(', ');
}
