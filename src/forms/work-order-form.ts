/** The form of a work order: fields that the server adds to it. They are answered by their field names. */
import type { Parameters } from '../core/requests/builders.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { flag, integer, list, listOfTexts, record, text } from '../core/text/decode.ts';
import { isNumber } from '../core/text/validators.ts';
import { isEmpty, limitIn, type Answer, type Answers, type Question } from './question.ts';

type WorkOrderForm = ReturnType<typeof decodeForm>;
type Field = ReturnType<typeof decodeField>;

const NOT_CHOSEN = { id: '', name: '-- Select One --' };
/** In characters; for forms that set no limit. */
const LONGEST = 1000;

export function decodeForm(value: unknown) {
  const fields = record(value);
  return {
    ...fields,
    /** Whether it can be answered on a phone. */
    editable: flag(fields['editable']),
    /** When it has to be answered: at any time ("new"), or before the order is closed or completed. */
    onStatus: text(fields['onStatus']),
    questions: list(fields['questions'], decodeField),
  };
}

export const NO_FORM = decodeForm(undefined);

function decodeField(value: unknown) {
  const fields = record(value);
  return {
    ...fields,
    inputType: text(fields['inputType']),
    label: text(fields['label']),
    fieldName: text(fields['fieldName']),
    isRequired: flag(fields['isRequired']),
    savedValue: text(fields['savedValue']),
    maxLength: integer(fields['maxLength']),
    listValues: listOfTexts(fields['listValues']),
    valueType: text(fields['valueType']),
    rangeValues: text(fields['rangeValues']),
  };
}

export function questionsOf({ questions }: WorkOrderForm): readonly Question[] {
  return questions.map((field, index) => ({
    id: field.fieldName,
    field: `frmEl_${index}`,
    kind: kindOf(field),
    label: field.label,
    isRequired: field.isRequired,
    longest: limitIn(field.maxLength) ?? LONGEST,
    lowest: rangeOf(field)[0],
    choices:
      field.inputType === 'Select List'
        ? [NOT_CHOSEN, ...field.listValues.map((name) => ({ id: name, name }))]
        : [],
    answer: [field.savedValue],
    faultIn: (answer) => faultIn(field, answer),
  }));
}

function kindOf({ inputType, valueType, fieldName }: Field): Question['kind'] {
  // Without a name, the answer couldn't be sent.
  if (!fieldName) return 'caption';
  switch (inputType) {
    case 'Text Input':
      return 'line';
    case 'Meter':
    case 'Numeric':
      return valueType === 'Number' ? 'number' : 'line';
    case 'Text Area':
      return 'text';
    case 'Select List':
      return 'list';
    case 'Hidden':
      return 'hidden';
    default:
      return 'caption';
  }
}

function faultIn(field: Field, answer: Answer): string | undefined {
  const kind = kindOf(field);
  if (kind === 'hidden' || kind === 'caption') return undefined;
  const { label, isRequired } = field;
  if (isEmpty(answer)) {
    return isRequired ? STRINGS.FILL_IN + label + STRINGS.ITS_REQUIRED : undefined;
  }
  if (kind !== 'number') return undefined;
  const [text = ''] = answer;
  if (!isNumber(text)) return label + STRINGS.MUST_BE_NUMBER;
  const number = Number(text);
  const [low = Number.NaN, high = Number.NaN] = rangeOf(field);
  return number < low || number > high
    ? STRINGS.YOUR_INPUT + label + STRINGS.OOO_PROVIDE_NUM + low + STRINGS.TO + high
    : undefined;
}

/** The lowest and the highest number allowed; empty if the form doesn't have both. */
function rangeOf({ rangeValues }: Field): readonly number[] {
  const range = rangeValues.split(' to ').map(Number.parseFloat);
  return range.length === 2 ? range : [];
}

/** The answers as parameters, by their field names. */
export function formParameters({ questions }: WorkOrderForm, answers: Answers): Parameters {
  return Object.fromEntries(
    questions
      .filter((field) => kindOf(field) !== 'caption')
      .map((field) => [field.fieldName, valueOf(field, answers)]),
  );
}

/** The form with its answers filled in, to store it on the record. */
export function formWithAnswers(form: WorkOrderForm, answers: Answers): WorkOrderForm {
  const questions = form.questions.map((field) =>
    kindOf(field) === 'caption' ? field : { ...field, savedValue: valueOf(field, answers) },
  );
  return { ...form, questions };
}

/** The server compares numbers in their shortest form. */
function valueOf(field: Field, answers: Answers): string {
  const [value = ''] = answers[field.fieldName] ?? [];
  return kindOf(field) === 'number' && value !== '' ? String(Number(value)) : value;
}
