/** The parameters that send answers to the server. */
import { escapeValue, type Parameters } from '../../core/requests/builders.ts';
import { nameOf, valuesOf } from '../../forms/custom-questions.ts';
import type { Answer, Answers } from '../../forms/question.ts';
import type { Choice, InspectionQuestion } from '../question.ts';
import { choicesOf, isScan, promptOf } from './asked.ts';
import { positionOf } from './changed.ts';

/** Questions that have no id from the server yet are answered by their client keys, all in one parameter. */
export function answerParameters(
  questions: readonly InspectionQuestion[],
  answers: Answers,
): Parameters {
  const answered = questions.filter((question) => answers[nameOf(question)]);
  const isNew = ({ inputId }: InspectionQuestion) => inputId.includes('SSS');
  const parameters = answered
    .filter((question) => !isNew(question))
    .map((question) => parametersOf(question, answers));
  const entries = answered.filter(isNew).flatMap((question) => entriesOf(question, answers));
  return {
    ...(Object.assign({}, ...parameters) as Parameters),
    ...(entries.length > 0 && { answerJSON: JSON.stringify(entries) }),
  };
}

const isMultiple = ({ inputType }: InspectionQuestion) => inputType === 'multipleAnswerCheckbox';

/** The texts or the ids of choices, as the server knows them; empty if no radio button is chosen. */
function valuesIn(question: InspectionQuestion, answers: Answers): Answer {
  if (isScan(question)) return [answers[nameOf(question)]!.join(';')];
  const values = valuesOf(question, answers);
  return question.inputType === 'singleAnswerRadio' ? values.filter(Boolean) : values;
}

function positionIn(question: InspectionQuestion, answers: Answers) {
  const [latitude, longitude] = answers[positionOf(nameOf(question))] ?? [];
  return latitude && longitude ? { latitude, longitude } : undefined;
}

const typedTo = (choice: Choice, answers: Answers) => answers[promptOf(choice)]?.[0] ?? '';

function parametersOf(question: InspectionQuestion, answers: Answers): Parameters {
  const { inputId, mpId } = question;
  const values = valuesIn(question, answers);
  const prompts = choicesOf(question)
    .filter(({ hasPrompt }) => hasPrompt)
    .map((choice) => [choice.promptId, typedTo(choice, answers)]);
  return {
    ...(isMultiple(question) ? boxParameters(inputId, mpId, values) : { [inputId]: values }),
    ...positionParameters(inputId.slice('q_'.length), positionIn(question, answers)),
    ...(Object.fromEntries(prompts) as Parameters),
  };
}

/** If no box is ticked, an empty text is sent: an empty list would be left out. */
function boxParameters(inputId: string, mpId: string, ticked: Answer): Parameters {
  if (ticked.length === 0) return { [escapeValue(inputId)]: '' };
  return {
    [escapeValue(inputId)]: ticked,
    [escapeValue(mpId)]: ticked.map((id) => id.split('|')[0]!),
  };
}

function positionParameters(id: string, position: ReturnType<typeof positionIn>): Parameters {
  if (!position) return {};
  return { [`Q_longitude${id}`]: position.longitude, [`Q_latitude${id}`]: position.latitude };
}

function entriesOf(question: InspectionQuestion, answers: Answers): readonly object[] {
  const { inputId, inputType } = question;
  const values = valuesIn(question, answers);
  const chosen = choicesOf(question).filter(({ id }) => values.includes(id));
  const asking = chosen.filter(({ hasPrompt }) => hasPrompt);
  const position = positionIn(question, answers);
  if (isMultiple(question)) {
    return [
      {
        questionType: inputType,
        externalMapping: inputId,
        externalAnswer: values,
        multiPromptExternalMappings: asking.map(({ id }) => id),
      },
      ...asking.map((choice) => promptEntry(choice.id, false, typedTo(choice, answers))),
    ];
  }
  if (values.length === 0) return [];
  const isNA = chosen.some(({ allowNA }) => allowNA);
  return [
    {
      questionType: inputType,
      externalMapping: inputId,
      externalAnswer: isNA ? ['na'] : values,
      ...(position && {
        longitude: Number(position.longitude),
        latitude: Number(position.latitude),
      }),
    },
    ...asking.map((choice) =>
      promptEntry(isNA ? inputId : choice.id, isNA, typedTo(choice, answers)),
    ),
  ];
}

const promptEntry = (externalMapping: string, promptNA: boolean, text: string) => ({
  questionType: 'promptQuestion',
  promptNA,
  externalMapping,
  externalAnswer: [text],
});
