/**
 * Where questions are answered: one view for every kind of answer, and the same in words for those
 * who may only read them. What the user enters is a draft, by the question's id.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { nalert } from '../core/strings/alerts.ts';
import { choice } from '../kit/controls/choice.ts';
import { fact } from '../kit/views/facts.ts';
import './answers.css';
import { answersTo, answerTo, sayAnswer, type Answers, type Question } from './question.ts';

/** A draft, or the part of one. */
interface Entered {
  readonly value: Answers;
  change(answers: Answers): void;
}

export function answerFields(questions: readonly Question[], entered: Entered): readonly unknown[] {
  return questions.map((question) => field(question, entered));
}

function field(question: Question, entered: Entered): unknown {
  const { id, field, kind, label, isRequired, longest, choices } = question;
  const answer = answerTo(question, entered.value);
  const [value = ''] = answer;
  const enter = (...values: readonly string[]) => entered.change({ [id]: values });
  const type = ({ target }: Event) => enter((target as HTMLInputElement).value);
  const caption = html`<span>
    ${label}${isRequired ? html` <span class="required" aria-hidden="true">*</span>` : nothing}
  </span>`;

  switch (kind) {
    case 'hidden':
      return nothing;
    case 'caption':
      return html`<p>${label}</p>`;
    case 'list':
      return choice({
        id: field,
        label,
        rows: choices,
        chosen: choices.find((one) => one.id === value),
        choose: (one) => enter(one.id),
        isRequired,
      });
    case 'radio':
    case 'boxes':
      return choicesOf(question, caption, answer, enter);
    case 'text':
      return html`<label class="field">
        ${caption}
        <textarea
          id=${field}
          rows="3"
          maxlength=${longest ?? nothing}
          aria-required=${isRequired}
          .value=${live(value)}
          @input=${type}
        ></textarea>
      </label>`;
    case 'line':
    case 'number':
      return html`<label class="field">
        ${caption}
        <input
          id=${field}
          type=${kind === 'number' ? 'number' : 'text'}
          step="any"
          autocomplete="off"
          maxlength=${longest ?? nothing}
          aria-required=${isRequired}
          .value=${live(value)}
          @input=${type}
        />
      </label>`;
  }
}

function choicesOf(
  { field, kind, choices }: Question,
  caption: TemplateResult,
  answer: readonly string[],
  enter: (...ids: readonly string[]) => void,
) {
  function choose({ target }: Event): void {
    const fieldset = (target as HTMLElement).closest('fieldset')!;
    const ticked = [...fieldset.querySelectorAll('input')].filter(({ checked }) => checked);
    enter(...ticked.map(({ value }) => value));
  }
  return html`<fieldset class="choices" id=${field} tabindex="-1" @change=${choose}>
    <legend>${caption}</legend>
    ${choices.map(
      ({ id, name }) =>
        html`<label>
          <input
            type=${kind === 'radio' ? 'radio' : 'checkbox'}
            name=${field}
            value=${id}
            .checked=${live(answer.includes(id))}
          />
          ${name}
        </label>`,
    )}
  </fieldset>`;
}

export function answersInWords(questions: readonly Question[]): TemplateResult {
  const shown = questions.filter(({ kind }) => kind !== 'hidden');
  return html`<dl class="facts answers">
    ${shown.map((question) =>
      question.kind === 'caption'
        ? html`<div><dt>${question.label}</dt></div>`
        : fact(question.label, sayAnswer(question) || '—'),
    )}
  </dl>`;
}

/** What is on screen; undefined when the user has to mend something first, and was told what. */
export async function takeAnswers(
  questions: readonly Question[],
  entered: Answers,
): Promise<Answers | undefined> {
  const answers = answersTo(questions, entered);
  for (const { id, field, faultIn } of questions) {
    const fault = faultIn(answers[id]!);
    if (fault) {
      await nalert(fault);
      document.getElementById(field)?.focus();
      return undefined;
    }
  }
  return answers;
}
