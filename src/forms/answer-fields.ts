/**
 * Draws questions: with a field for each kind of answer, or as text for users who may only read them. What
 * the user enters is a draft, by the question's id.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import { live } from 'lit-html/directives/live.js';
import { withoutMarkup } from '../core/text/markup.ts';
import { caption, type Captioned } from '../kit/controls/caption.ts';
import { choice } from '../kit/controls/choice.ts';
import { showFault } from '../kit/controls/fault.ts';
import { dateField, momentField, textField, tick, timeField } from '../kit/controls/fields.ts';
import type { Draft } from '../kit/drafts.ts';
import { blocker, sayNone } from '../kit/views/missing-data.ts';
import { fact } from '../kit/views/facts.ts';
import { gradually } from '../kit/views/gradually.ts';
import { formattedText } from '../kit/views/formatted-text.ts';
import './answers.css';
import {
  answersTo,
  answerTo,
  asInput,
  faultAmong,
  isEmpty,
  lacksChoices,
  openedBy,
  sayAnswer,
  TICKED,
  type Answer,
  type Answers,
  type Question,
} from './question.ts';

/** A draft, or a part of one. */
interface Entered {
  readonly value: Answers;
  change(answers: Answers): void;
}

type DrawExtras = (question: Question, answer: Answer) => unknown;

/** What a question is drawn from. */
interface Asked {
  readonly question: Question;
  readonly answers: Answers;
  readonly entered: Entered;
  readonly drawExtras: DrawExtras | undefined;
}

/** `drawExtras` draws what belongs to a question besides its field, such as photos and buttons. */
export function answerFields(
  questions: readonly Question[],
  entered: Entered,
  drawExtras?: DrawExtras,
): unknown {
  // Read once: a draft puts its value together each time.
  const answers = entered.value;
  const draw = (question: Question) => answerField({ question, answers, entered, drawExtras });
  return gradually(questions, draw);
}

/** Draws the fields for a draft that holds only answers. */
export const draftFields = (questions: readonly Question[], typed: Draft<Answers>) =>
  answerFields(questions, {
    value: typed.value,
    change: (given) => typed.change(asInput(questions, given)),
  });

/** The field of one question. It draws itself again after each answer, so that the page needn't. */
const answerField = directive(
  class extends AsyncDirective {
    #asked!: Asked;

    render(asked: Asked): unknown {
      this.#asked = asked;
      const { question, answers, drawExtras } = asked;
      const field = this.#fieldFor(question);
      if (!drawExtras) return field;
      const extras = drawExtras(question, answerTo(question, answers));
      return html`<div class="answer">${field}${extras}</div>`;
    }

    /** The field, and those of the questions that the answer opens. */
    #fieldFor(question: Question): unknown {
      const answer = answerTo(question, this.#asked.answers);
      return [
        fieldFor(question, answer, (now) => this.#enter({ [question.id]: now })),
        openedBy(question, answer).map((opened) => this.#fieldFor(opened)),
      ];
    }

    #enter(now: Answers): void {
      this.#asked = { ...this.#asked, answers: { ...this.#asked.answers, ...now } };
      this.#asked.entered.change(now);
      if (this.isConnected) this.setValue(this.render(this.#asked));
    }
  },
);

function fieldFor(question: Question, answer: Answer, enter: (answer: Answer) => void): unknown {
  const { kind, label, longest, lowest, choices } = question;
  const [value = ''] = answer;
  const change = (text: string) => enter([text]);
  const shared = captionOf(question);
  if (question.isReadOnly) {
    return html`<dl class="facts asked">${fact(shared.label, sayAnswer(question) || '—')}</dl>`;
  }
  if (lacksChoices(question)) {
    return html`<div class="field" id=${question.field} tabindex="-1">
      ${caption(shared)} ${blocker(sayNone('question', 'answers to choose from'))}
    </div>`;
  }

  switch (kind) {
    case 'hidden':
      return nothing;
    case 'caption':
      return html`<p>${shared.label}</p>`;
    case 'line':
      return textField({ ...shared, value, change, longest });
    case 'text':
      return textField({ ...shared, value, change, longest, lines: 3 });
    case 'number': {
      const keyboard = lowest !== undefined && lowest >= 0 ? 'decimal' : 'signed';
      return textField({ ...shared, value, change, longest, keyboard });
    }
    case 'phone':
      return textField({ ...shared, value, change, longest, keyboard: 'tel' });
    case 'date':
      return dateField({ ...shared, value, change });
    case 'time':
      return timeField({ ...shared, value, change });
    case 'moment':
      return momentField({ ...shared, value, change });
    case 'tick':
      return tick({
        ...shared,
        isTicked: !isEmpty(answer),
        change: (isTicked) => enter(isTicked ? TICKED : []),
      });
    case 'list':
      return choice({
        ...shared,
        label: withoutMarkup(label),
        shown: shared.label,
        rows: choices,
        textOf: ({ name }) => withoutMarkup(name),
        chosen: choices.find((one) => one.id === value),
        choose: (one) => change(one.id),
      });
    case 'radio':
    case 'boxes':
      return choicesOf(question, answer, enter);
  }
}

export function captionOf({ field, label, note, isRequired }: Question): Captioned {
  return {
    id: field,
    label: formattedText(label),
    isQuestion: true,
    isRequired,
    note: note && formattedText(note),
  };
}

function choicesOf(question: Question, answer: Answer, enter: (answer: Answer) => void) {
  const { field, kind, choices } = question;
  function choose({ target }: Event): void {
    const fieldset = (target as HTMLElement).closest('fieldset')!;
    const ticked = [...fieldset.querySelectorAll('input')].filter(({ checked }) => checked);
    enter(ticked.map(({ value }) => value));
  }
  return html`<fieldset class="choices" id=${field} tabindex="-1" @change=${choose}>
    <legend>${caption(captionOf(question))}</legend>
    ${choices.map(
      ({ id, name }) =>
        html`<label>
          <input
            type=${kind === 'radio' ? 'radio' : 'checkbox'}
            name=${field}
            value=${id}
            ?required=${kind === 'radio' && question.isRequired}
            .checked=${live(answer.includes(id))}
          />
          ${formattedText(name)}
        </label>`,
    )}
  </fieldset>`;
}

export function answersInWords(questions: readonly Question[]): TemplateResult {
  const shown = questions.filter(({ kind }) => kind !== 'hidden');
  return html`<dl class="facts asked answers">
    ${shown.map((question) =>
      question.kind === 'caption'
        ? html`<div><dt>${formattedText(question.label)}</dt></div>`
        : fact(formattedText(question.label), sayAnswer(question) || '—'),
    )}
  </dl>`;
}

/** The answers on screen; undefined if one has to be corrected, which the user is shown. */
export async function takeAnswers(
  questions: readonly Question[],
  entered: Answers,
): Promise<Answers | undefined> {
  const fault = faultAmong(questions, entered);
  if (!fault) return answersTo(questions, entered);
  await showFault(fault);
  return undefined;
}
