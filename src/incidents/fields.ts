/**
 * The fields in which people enter what they know of an incident, of a person or an auto: each is a
 * question like those that the organization asks, with one text for its answer.
 */
import type { Named } from '../core/text/decode.ts';
import { isNumber } from '../core/text/validators.ts';
import type { Answers, Question } from '../forms/question.ts';

export interface Field {
  /** Of its value, in what holds it. */
  readonly name: string;
  /** Of its element. */
  readonly id: string;
  readonly label: string;
  /** One line of text where nothing is said. */
  readonly kind?: Question['kind'];
  /** Of a list. */
  readonly rows?: readonly Named[];
  /** In characters. */
  readonly longest?: number;
  /** Said of one that must be filled in and is not. */
  readonly missing?: string;
  /** Said of what has to be a number and is none. */
  readonly noNumber?: string;
  readonly tooLong?: string;
}

type Values = Readonly<Record<string, string>>;

/** Without any values yet, lists begin with their first rows. */
export function questionsFor(fields: readonly Field[], values?: Values): readonly Question[] {
  return fields.map((field) => {
    const { name, id, label, kind = 'line', rows = [], longest, missing } = field;
    const value = (values ? values[name] : rows[0]?.id) ?? '';
    return {
      id: name,
      field: id,
      kind,
      label,
      isRequired: missing !== undefined,
      longest,
      lowest: 0,
      choices: kind === 'list' ? withRow(rows, value) : [],
      answer: [value],
      faultIn: ([text = '']) => faultIn(field, text),
    };
  });
}

/** What is stored stays, whether or not it is still offered. */
function withRow(rows: readonly Named[], id: string): readonly Named[] {
  return rows.some((row) => row.id === id) ? rows : [{ id, name: id || '-- Select --' }, ...rows];
}

function faultIn({ missing, noNumber, tooLong, longest = Infinity }: Field, text: string) {
  if (text.trim() === '') return missing;
  if (noNumber && !isNumber(text)) return noNumber;
  return text.length > longest ? tooLong : undefined;
}

/** The answers without the blanks around them. */
export function valuesIn(fields: readonly Field[], answers: Answers): Values {
  return Object.fromEntries(
    fields.map(({ name }) => [name, (answers[name]?.[0] ?? '').trim()] as const),
  );
}
