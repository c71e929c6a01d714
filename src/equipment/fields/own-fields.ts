/**
 * Shows an organization's custom fields as questions. Records keep the answers as texts: the ids of several
 * choices separated by commas, "true" for a ticked box.
 */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { answerFields } from '../../forms/answer-fields.ts';
import {
  faultAmong,
  isEmpty,
  limitIn,
  sayAnswer,
  TICKED,
  type Answer,
  type Answers,
  type Question,
} from '../../forms/question.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import { fact } from '../../kit/views/facts.ts';
import type { Field, Section } from './layout.ts';

/** What was typed, by the ids of the fields. */
export type Typed = Readonly<Record<string, string>>;

const KINDS: Readonly<Record<string, Question['kind']>> = {
  Text: 'line',
  Numeric: 'number',
  TextArea: 'text',
  Date: 'date',
  Select: 'list',
  MultiSelect: 'boxes',
  Checkbox: 'tick',
  Radio: 'radio',
};

const kindOf = ({ widgetType }: Field) => KINDS[widgetType] ?? 'caption';

function questionsOf({ name, udfs }: Section): readonly Question[] {
  return udfs.map((field) => {
    const kind = kindOf(field);
    const { id, label, required, readOnly, maxCharacters, minNumeric, widgetType } = field;
    return {
      id,
      field: id,
      kind,
      // The support needs to know the type of the field.
      label: kind === 'caption' ? `Unexpected widget type: ${widgetType}` : label,
      isRequired: required,
      isReadOnly: readOnly,
      longest: limitIn(maxCharacters),
      lowest: minNumeric === '' ? undefined : Number.parseFloat(minNumeric),
      choices: choicesOf(field),
      answer: answerOf(field, field.value),
      faultIn(answer) {
        const ending = faultWith(field, answer);
        const { RESPONSE_FOR_QUESTION, IN, SECTION } = STRINGS;
        return ending && `${RESPONSE_FOR_QUESTION}${label}${IN}${name}${SECTION}${ending}`;
      },
    };
  });
}

/** The choices, with a row for a saved one that is no longer offered. */
function choicesOf(field: Field): Question['choices'] {
  const { pairValues } = field;
  if (pairValues.length === 0) return [];
  const removed = answerOf(field, field.value).filter(
    (one) => !pairValues.some(({ id }) => id === one),
  );
  return [...pairValues, ...removed.map((id) => ({ id, name: 'As it was' }))];
}

function answerOf(field: Field, value: string): Answer {
  const kind = kindOf(field);
  if (kind === 'tick') return value === 'true' ? TICKED : [];
  if (value === '') return [];
  return kind === 'boxes' ? value.split(',') : [value];
}

const valueOf = (field: Field, answer: Answer) =>
  kindOf(field) === 'tick' ? String(!isEmpty(answer)) : answer.join();

/** What is wrong with an answer, to be put after the field's name. */
function faultWith(field: Field, answer: Answer): string | undefined {
  const { required, maxCharacters } = field;
  const kind = kindOf(field);
  const [text = ''] = answer;
  if (kind === 'caption') return undefined;
  if (text.trim() === '' || (kind === 'list' && isUnchosen(field, text))) {
    return required ? STRINGS.IS_REQUIRED : undefined;
  }
  if (kind === 'number') return outOfBounds(field, text);
  const isText = kind === 'line' || kind === 'text';
  return isText && text.length > (limitIn(maxCharacters) ?? Infinity)
    ? STRINGS.TOO_LONG
    : undefined;
}

/** The first row of a list stands for no choice. */
const isUnchosen = ({ pairValues }: Field, value: string) => value === pairValues[0]?.id;

/** Takes the number with which the text begins: 12 for "12abc". */
function outOfBounds({ minNumeric, maxNumeric }: Field, text: string): string | undefined {
  const number = Number.parseFloat(text);
  if (minNumeric !== '' && number < Number.parseFloat(minNumeric)) {
    return STRINGS.CAN_NOT_BE_LESS + minNumeric;
  }
  if (maxNumeric !== '' && number > Number.parseFloat(maxNumeric)) {
    return STRINGS.CAN_NOT_BE_GREATER + maxNumeric;
  }
  return Number.isNaN(number) ? STRINGS.IS_INVALID : undefined;
}

/** The sections with what was typed filled in. */
export function filled(sections: readonly Section[], typed: Typed): readonly Section[] {
  return sections.map((section) => ({
    ...section,
    udfs: section.udfs.map((field) => ({ ...field, value: typed[field.id] ?? field.value })),
  }));
}

export function shownSection(section: Section) {
  return html`<details id="li_${section.id}">
    <summary><h2>${section.name}</h2></summary>
    <div class="fields">
      <dl class="facts asked">
        ${questionsOf(section).map((one) => fact(one.label, sayAnswer(one) || '–'))}
      </dl>
    </div>
  </details>`;
}

export function filledSection(section: Section, change: (typed: Typed) => void) {
  const { id, name, udfs } = section;
  const entered = {
    // The fields themselves have what was typed.
    value: {},
    change: (answers: Answers) =>
      change(
        Object.fromEntries(
          udfs
            .filter((field) => answers[field.id])
            .map((field) => [field.id, valueOf(field, answers[field.id]!)]),
        ),
      ),
  };
  return html`<details id="li_${id}" open>
    <summary><h2>${name}</h2></summary>
    <div class="fields">${answerFields(questionsOf(section), entered, count)}</div>
  </details>`;
}

const count = ({ kind }: Question, answer: Answer) =>
  kind === 'boxes' ? html`<p>${answer.length}${STRINGS.ITEM_SELECTED}</p>` : nothing;

/** The first value that has to be corrected before the sections can be saved. */
export function faultOf(sections: readonly Section[]): Fault | undefined {
  return faultAmong(sections.flatMap(questionsOf), {});
}

/** The parameters for the server: each field under its id. */
export function parametersOf(sections: readonly Section[]): Typed {
  const known = sections.flatMap(({ udfs }) => udfs).filter((field) => kindOf(field) !== 'caption');
  return Object.fromEntries(known.map((field) => [field.id, sent(field)]));
}

function sent(field: Field): string {
  const { value } = field;
  const kind = kindOf(field);
  if (kind === 'tick') return value === 'true' ? 'on' : '';
  return kind === 'list' && isUnchosen(field, value) ? '' : value;
}
