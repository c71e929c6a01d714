/** A question as it is shown to the user: with its photos, and the text fields that its choices open. */
import { STRINGS } from '../../core/strings/strings.ts';
import { withoutMarkup } from '../../core/text/markup.ts';
import { nameOfOption, questionOf } from '../../forms/custom-questions.ts';
import type { Question } from '../../forms/question.ts';
import type { RecordFile } from '../../photos/pending-photos.ts';
import type { Choice, InspectionQuestion } from '../question.ts';

export interface Asked {
  readonly question: InspectionQuestion;
  /**
   * The question as forms draw it. Scans and photos are hidden there, since they have buttons instead of
   * fields.
   */
  readonly shown: Question;
  /** Pending photos included; undefined if the question takes none. */
  readonly photos: readonly RecordFile[] | undefined;
}

export const isScan = ({ inputType }: InspectionQuestion) => inputType === 'scanResponse';
export const isPhoto = ({ inputType }: InspectionQuestion) => inputType === 'photoResponse';

export const choicesOf = ({ options, checkboxes }: InspectionQuestion): readonly Choice[] => [
  ...options,
  ...checkboxes,
];

/** The name under which the text of a choice's own field is answered. */
export const promptOf = ({ promptExternalKey, promptId }: Choice) => promptExternalKey || promptId;

/**
 * `number` is the question's place in its section, from 1. A question about the whole inspection has none,
 * and takes no photos.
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
  // Missing answers can be saved: they are checked when the inspection is completed.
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
