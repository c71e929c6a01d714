/**
 * A question as the user meets it, whatever kind of form it stands in. Each kind turns its own
 * questions into these; the view, the checks and the draft know no others.
 */
import type { Named } from '../core/text/decode.ts';

/** What was typed, or the ids of the choices; nothing while it is unanswered. */
export type Answer = readonly string[];
/** By the question's id. */
export type Answers = Readonly<Record<string, Answer>>;

export interface Question {
  readonly id: string;
  /** The id of its field on the page. */
  readonly field: string;
  readonly kind: 'line' | 'text' | 'number' | 'list' | 'radio' | 'boxes' | 'hidden' | 'caption';
  readonly label: string;
  readonly isRequired: boolean;
  /** In characters; undefined for any length. */
  readonly longest: number | undefined;
  /** Those of a list begin with the row for no choice. */
  readonly choices: readonly Named[];
  /** As it was saved, or as it is proposed. */
  readonly answer: Answer;
  /** What the user has to mend in an answer, in words. */
  readonly faultIn: (answer: Answer) => string | undefined;
}

export const isEmpty = (answer: Answer) => answer.join('') === '';

/** The answer on screen: what the user has entered goes before what was saved. */
export function answerTo({ id, choices, answer }: Question, entered: Answers): Answer {
  const now = entered[id] ?? answer;
  // What is no longer offered isn't shown either.
  return choices.length > 0
    ? now.filter((one) => choices.some((choice) => choice.id === one))
    : now;
}

export function answersTo(questions: readonly Question[], entered: Answers): Answers {
  return Object.fromEntries(questions.map((one) => [one.id, answerTo(one, entered)]));
}

/** The saved answer in words, for those who may only read it. */
export function sayAnswer(question: Question): string {
  const names = new Map(question.choices.map(({ id, name }) => [id, name]));
  return answerTo(question, {})
    .filter((one) => one !== '')
    .map((one) => names.get(one) ?? one)
    .join(', ');
}
