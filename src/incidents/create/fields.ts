/** The fields of a new incident, including the organization's own questions. */
import { html, nothing } from 'lit-html';
import { buildingChoice } from '../../buildings/building-choice.ts';
import { noTypes } from '../../buildings/no-types.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { dateToQor, formatDt } from '../../core/text/dates.ts';
import { answerFields } from '../../forms/answer-fields.ts';
import type { Answers } from '../../forms/question.ts';
import { QUESTIONS_AWAITED } from '../../forms/templates.ts';
import { choice } from '../../kit/controls/choice.ts';
import { fact } from '../../kit/views/facts.ts';
import { icon } from '../../kit/views/icons.ts';
import { awaited } from '../../kit/views/missing-data.ts';
import type { Entered, Form, Known } from './form.ts';

const NO_TYPE = { id: '', name: '-- Select --' };

interface Entering {
  /** The questions depend on this choice. */
  readonly choose: (fields: Partial<Pick<Entered, 'building' | 'type'>>) => unknown;
  /** Takes answers to one of the two groups of questions. */
  readonly answer: (group: 'answers' | 'typeAnswers', answers: Answers) => void;
}

export function fieldsOfForm(
  form: Form,
  entered: Entered,
  { buildings, isTemplateAwaited }: Known,
  { choose, answer }: Entering,
  photos: unknown,
) {
  const { building, types, type, note, questions, typeQuestions } = form;
  const moment = formatDt(dateToQor(new Date(entered.at)));
  const answersIn = (group: 'answers' | 'typeAnswers') => ({
    value: entered[group],
    change: (answers: Answers) => answer(group, answers),
  });
  return html`<div class="fields">
    ${buildingChoice({
      id: 'ddBuildingInc2',
      buildings,
      chosen: building?.buildingId,
      choose: (id) => choose({ building: id }),
      isRequired: true,
    })}
    ${
      building && types.length === 0
        ? noTypes('incidents')
        : choice({
            id: 'ddTypeInc2',
            label: 'TYPE',
            isRequired: true,
            rows: [NO_TYPE, ...types],
            chosen: type,
            choose: ({ id }) => choose({ type: id }),
          })
    }
    ${note ? html`<p class="fault" id="divIncNotes">${icon('warning')}${note}</p>` : nothing}
    <dl class="facts entered">
      ${fact('Date occurred', moment, 'divDateOccurredInc2')}
      ${fact('Date reported', moment, 'divDateReportedInc2')}
    </dl>
    <div class="pair">${answerFields(questions, answersIn('answers'))}</div>
    ${
      typeQuestions.length > 0
        ? html`<section class="fields" id="newIncFormQuestions">
            <h2>${STRINGS.ADDIT_INFO}</h2>
            ${answerFields(typeQuestions, answersIn('typeAnswers'))}
          </section>`
        : nothing
    }
    ${isTemplateAwaited ? awaited(QUESTIONS_AWAITED) : nothing}
    <section class="fields" id="liPhotosIncCrt">${photos}</section>
  </div>`;
}
