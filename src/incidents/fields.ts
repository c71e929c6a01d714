/**
 * The fields of incidents and of their persons, autos and items. They are turned into questions, like those
 * that organizations ask; each answer is a text.
 */
import type { Named } from '../core/text/decode.ts';
import { isNumber } from '../core/text/validators.ts';
import type { Answers, Question } from '../forms/question.ts';

export interface Field {
  /** The name of its value on the record. */
  readonly name: string;
  /** The id of its element. */
  readonly id: string;
  readonly label: string;
  /** By default a line of text. */
  readonly kind?: Question['kind'];
  /** The choices of a list. */
  readonly rows?: readonly Named[];
  /** In characters. */
  readonly longest?: number;
  /** The message if it is empty; only required fields have one. */
  readonly missing?: string;
  /** The message if it isn't a number; only fields for numbers have one. */
  readonly noNumber?: string;
  readonly tooLong?: string;
}

type Values = Readonly<Record<string, string>>;

/** Without values, the first row of each list is chosen. */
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

/** The rows, with one for the stored value even if it is no longer offered. */
function withRow(rows: readonly Named[], id: string): readonly Named[] {
  return rows.some((row) => row.id === id) ? rows : [{ id, name: id || '-- Select --' }, ...rows];
}

function faultIn({ missing, noNumber, tooLong, longest = Infinity }: Field, text: string) {
  if (text.trim() === '') return missing;
  if (noNumber && !isNumber(text)) return noNumber;
  return text.length > longest ? tooLong : undefined;
}

/** The answers without white space around them. */
export function valuesIn(fields: readonly Field[], answers: Answers): Values {
  return Object.fromEntries(
    fields.map(({ name }) => [name, (answers[name]?.[0] ?? '').trim()] as const),
  );
}
