/** The questions about the case and the organization's own questions. They are saved together. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../../core/strings/strings.ts';
import { sortedByName } from '../../../core/text/by-name.ts';
import { NO_CHOICE } from '../../../core/text/decode.ts';
import { draftFields, takeAnswers } from '../../../forms/answer-fields.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import type { Answers } from '../../../forms/question.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { caseQuestions } from '../../case.ts';
import { questionsFor, valuesIn, type Field } from '../../fields.ts';
import { saveDetails } from '../changes.ts';
import { typeOf, type Editor, type Props } from '../section.ts';

/** The fields for how the office handles the incident. */
const handling = ({ record: incident, session }: Props): readonly Field[] => [
  {
    name: 'status',
    id: 'ddStatusInc',
    label: 'STATUS',
    kind: 'list',
    rows: [NO_CHOICE, ...incident.statuses],
  },
  {
    name: 'label',
    id: 'ddLabelInc',
    label: 'LABEL',
    kind: 'list',
    rows: [NO_CHOICE, ...sortedByName(incident.labels)],
  },
  ...(session.canEditIncidentNarrative
    ? [
        {
          name: 'narrative',
          id: 'txtNarrativeInc',
          label: 'ADD TO NARRATIVE',
          kind: 'text',
        } as const,
      ]
    : []),
];

export async function details({ draftKey, signal, saveTyped }: Editor) {
  const typed = await draft<Answers>(`${draftKey}_details`, {}, signal);

  function asked(props: Props) {
    const { record: incident } = props;
    const { status, label } = incident;
    return [
      ...caseQuestions(incident),
      ...questionsFor(handling(props), {
        status: status || NO_CHOICE.id,
        label: label || NO_CHOICE.id,
      }),
    ];
  }

  async function toWrite(props: Props, entered: Answers) {
    const { record: incident } = props;
    const questions = [...asked(props), ...questionsOf(incident.questions)];
    const answers = await takeAnswers(questions, entered);
    if (!answers) return undefined;
    const { status = '', label = '', narrative = '' } = valuesIn(handling(props), answers);
    return saveDetails({ answers, status, label, narrative, type: typeOf(props) });
  }

  return (props: Props) => {
    const questions = questionsOf(props.record.questions);
    return html`<details id="liIncDetails" open>
      <summary><h2>Details</h2></summary>
      <div class="fields">
        <div class="pair">${draftFields(asked(props), typed)}</div>
        ${
          questions.length > 0
            ? html`<section class="fields" id="incCustomQuestions">
                <h3>${STRINGS.ADDIT_INFO}</h3>
                ${draftFields(questions, typed)}
              </section>`
            : nothing
        }
        <button
          class="main"
          id="btnSaveInc"
          @click=${tap(() => saveTyped('liIncDetails', typed, (entered) => toWrite(props, entered), 'Details saved'))}
        >
          Save Details
        </button>
      </div>
    </details>`;
  };
}
