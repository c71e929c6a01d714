/** A question as the user meets it: with its photos, and with what its choices ask besides. */
import { STRINGS } from '../../core/strings/strings.ts';
import { withoutMarkup } from '../../core/text/markup.ts';
import { nameOfOption, questionOf } from '../../forms/custom-questions.ts';
import type { Question } from '../../forms/question.ts';
import type { RecordFile } from '../../photos/pending-photos.ts';
import type { Choice, InspectionQuestion } from '../question.ts';

export interface Asked {
  readonly question: InspectionQuestion;
  /** Scans and photos are hidden there: they are no fields. */
  readonly shown: Question;
  /** Those on their way to the server are among them; undefined where it takes none. */
  readonly photos: readonly RecordFile[] | undefined;
}

export const isScan = ({ inputType }: InspectionQuestion) => inputType === 'scanResponse';
export const isPhoto = ({ inputType }: InspectionQuestion) => inputType === 'photoResponse';

export const choicesOf = ({ options, checkboxes }: InspectionQuestion): readonly Choice[] => [
  ...options,
  ...checkboxes,
];

/** What is typed to a choice is an answer of its own, under this name. */
export const promptOf = ({ promptExternalKey, promptId }: Choice) => promptExternalKey || promptId;

/**
 * `number` counts from 1 within its section. A question about the whole inspection has none, and takes no
 * photos.
 */
export function askedOf(
  question: InspectionQuestion,
  number?: number,
  photos?: readonly RecordFile[],
): Asked {
  const { text, subText, section, parentSection, isRequired, value } = question;
  const name = number
    ? [parentSection, section, STRINGS.QUESTION + number].filter(Boolean).join(', ')
    : withoutMarkup(text);
  const choices = new Map(choicesOf(question).map((choice) => [nameOfOption(choice), choice]));
  // What is missing holds up nothing but the end.
  const label = number ? `${number}. ${text}` : text;
  const shown = questionOf({ ...question, isRequired: false }, label, name);
  return {
    question,
    photos,
    shown: {
      ...shown,
      note: subText && `<br><strong>Steps:</strong> ${subText}`,
      isRequired,
      choices: shown.choices.map((one) => ({ ...one, opens: openedBy(choices.get(one.id)) })),
      ...(isScan(question) && { kind: 'hidden', answer: value ? value.split(';') : [] }),
      ...(isPhoto(question) && { kind: 'hidden' }),
    },
  };
}

function openedBy(choice: Choice | undefined): Question | undefined {
  if (!choice?.hasPrompt) return undefined;
  return {
    id: promptOf(choice),
    field: choice.promptId,
    kind: 'line',
    label: choice.promptText,
    isRequired: false,
    choices: [],
    answer: choice.promptValue ? [choice.promptValue] : [],
    faultIn: () => undefined,
  };
}
