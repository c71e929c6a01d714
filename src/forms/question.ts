/**
 * A question as it is shown to the user, in any kind of form. Each kind of form turns its own questions into
 * these, so that fields, checks and drafts are written once.
 */
import type { FormValues } from '../core/queue/write.ts';
import { integer, type Named } from '../core/text/decode.ts';
import { asInField } from '../core/text/line-breaks.ts';
import { withoutMarkup } from '../core/text/markup.ts';
import type { Fault } from '../kit/controls/fault.ts';

/** The text that was typed, or the ids of the choices; empty if unanswered. A ticked box is TICKED. */
export type Answer = readonly string[];
export const TICKED: Answer = ['true'];
/** The answers by the ids of their questions. */
export type Answers = Readonly<Record<string, Answer>>;

/** Answers are texts: a date 08/15/2016, a time 01:05 PM, a moment both. */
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

interface Choice extends Named {
  /** A question that is shown while this is chosen. Its answer is sent even if it is hidden. */
  readonly opens?: Question | undefined;
}

export interface Question {
  readonly id: string;
  /** The id of its field on the page. */
  readonly field: string;
  readonly kind: Kind;
  /** May contain markup, like the names of its choices. */
  readonly label: string;
  /** An explanation below the label; may contain markup. */
  readonly note?: string | undefined;
  readonly isRequired: boolean;
  /** Whether the answer is only shown, as text. */
  readonly isReadOnly?: boolean | undefined;
  /** In characters; undefined for any length. */
  readonly longest?: number | undefined;
  /** The lowest number allowed; undefined if there is none. */
  readonly lowest?: number | undefined;
  /** For a list, the first row is the one for no choice. */
  readonly choices: readonly Choice[];
  /** The saved answer, or the default. */
  readonly answer: Answer;
  /** What the user has to correct in an answer; undefined if it is valid. */
  readonly faultIn: (answer: Answer) => string | undefined;
}

/** The longest text allowed. 0 means no limit: otherwise nothing could be typed. */
export function limitIn(sent: unknown): number | undefined {
  const length = integer(sent);
  return length > 0 ? length : undefined;
}

const CHOSEN: readonly Kind[] = ['list', 'radio', 'boxes'];

/** Whether a choice is required, but there is none to choose. */
export const lacksChoices = ({ kind, isRequired, choices, faultIn }: Question): boolean =>
  isRequired &&
  CHOSEN.includes(kind) &&
  choices.every(({ id }) => id === '' || faultIn([id]) !== undefined);

export const isEmpty = (answer: Answer) => answer.join('') === '';

/** Whether anything was answered. */
export const hasAnswers = (answers: Answers) =>
  !Object.values(answers).every((answer) => isEmpty(answer));

/** The answer on screen: what the user has entered, or else what was saved. */
export function answerTo({ id, choices, answer }: Question, entered: Answers): Answer {
  // A choice that is no longer offered isn't shown, nor does it hide the saved answer.
  const offered = (given: Answer) =>
    choices.length > 0 ? given.filter((one) => choices.some((choice) => choice.id === one)) : given;
  const current = entered[id] ?? answer;
  const shown = offered(current);
  return isEmpty(shown) && !isEmpty(current) ? offered(answer) : shown;
}

export function answersTo(questions: readonly Question[], entered: Answers): Answers {
  const all = questions.flatMap((question) => [question, ...openedBy(question)]);
  return Object.fromEntries(all.map((one) => [one.id, answerTo(one, entered)]));
}

/**
 * The answers to store in a draft. One that equals the saved answer is left out: later it would hide a
 * colleague's change.
 */
export function asInput(questions: readonly Question[], given: Answers): Answers {
  const all = questions.flatMap((question) => [question, ...openedBy(question)]);
  const taken = Object.entries(given).map(([id, answer]) => {
    const saved = all.find((question) => question.id === id)?.answer ?? [];
    const isSaved = asInField(saved.join()) === asInField(answer.join());
    return [id, isSaved ? undefined : answer];
  });
  return Object.fromEntries(taken) as Answers;
}

/** The questions that these choices open; without `chosen`, those of all choices. */
export function openedBy({ choices }: Question, chosen?: Answer): readonly Question[] {
  return choices.flatMap(({ id, opens }) =>
    opens && (!chosen || chosen.includes(id)) ? [opens] : [],
  );
}

/** The first answer that the user has to correct. */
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

/** All answers as text, by their labels. */
export function sayAnswers(questions: readonly Question[], answers: Answers): FormValues {
  return questions
    .flatMap((question) => [question, ...openedBy(question, answers[question.id])])
    .filter(({ id }) => !isEmpty(answers[id] ?? []))
    .map((one) => [withoutMarkup(one.label), sayAnswer({ ...one, answer: answers[one.id]! })]);
}

/** The saved answer as text. */
export function sayAnswer(question: Question): string {
  if (question.kind === 'tick') return isEmpty(question.answer) ? 'No' : 'Yes';
  const names = new Map(question.choices.map(({ id, name }) => [id, withoutMarkup(name)]));
  return answerTo(question, {})
    .filter((one) => one !== '')
    .map((one) => names.get(one) ?? one)
    .join(', ');
}
