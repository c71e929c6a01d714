/** Reads the organization's forms for types of issues and incidents, and puts them on new records. */
import type { Parameters } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { getKV } from '../core/store/store.ts';
import { decodeJSON, Stored } from '../core/store/stored.ts';
import { id, list, listOfTexts, record, text } from '../core/text/decode.ts';
import {
  answerParameters,
  questionsWithAnswers,
  decodeQuestion,
  type CustomQuestion,
  type Option,
} from './custom-questions.ts';
import type { Answers } from './question.ts';

export type Template = ReturnType<typeof decodeTemplate>;

interface Entry {
  readonly templateId: string;
  readonly categoryIssueIds: readonly string[];
}

/** The list of forms, each with the types that it belongs to; undefined if it isn't on the device yet. */
const templates = new Stored<readonly Entry[] | undefined>(
  templatesKey,
  (json) =>
    list(record(json)['data'], (entry) => ({
      templateId: id(record(entry)['templateId']),
      categoryIssueIds: listOfTexts(record(entry)['categoryIssueIds']),
    })),
  undefined,
);

export function templatesKey(): string {
  return `incidentTemplates_${getPMO().id}`;
}

export function templateKey(templateId: string): string {
  return `incidentTemplate_${getPMO().id}_${templateId}`;
}

export function decodeTemplate(value: unknown) {
  const fields = record(value);
  return {
    ...fields,
    /** When it has to be filled in: "New", "Closed" or "Completed"; '' if the server adds the form itself. */
    onStatus: fields['onStatus'] === undefined ? undefined : text(fields['onStatus']),
    /** Shown to users who fill it in. */
    note: text(fields['note']),
    questions: list(fields['questions'], decodeQuestion),
  };
}

const entryOf = async (typeId: string) =>
  (await templates.read())?.find((one) => one.categoryIssueIds.includes(typeId));

/** Whether the type may have a form that isn't on the device yet. */
export async function isTemplateAwaited(typeId: string): Promise<boolean> {
  if (!(await templates.read())) return true;
  return (await entryOf(typeId)) !== undefined && (await templateOf(typeId)) === undefined;
}

/** For the form of a new record, which can be created without these questions. */
export const QUESTIONS_AWAITED =
  'There may be questions still to come: your organization’s forms are not on this device yet.';

/** Undefined if the form isn't on the device. */
export async function readTemplate(templateId: string): Promise<Template | undefined> {
  const reply = decodeJSON(await getKV(templateKey(templateId)));
  const [template] = list(record(reply)['data'], decodeTemplate);
  return template;
}

/** The form of a type; undefined if it has none. */
export async function templateOf(typeId: string): Promise<Template | undefined> {
  const entry = await entryOf(typeId);
  return entry && readTemplate(entry.templateId);
}

/** The questions, answered with the organization's defaults. */
export function propose({ questions }: Template): readonly CustomQuestion[] {
  return questions.map((question) => {
    const { defaultAnswer, value } = question;
    const select = (option: Option) => ({
      ...option,
      selected: option.selected || (defaultAnswer !== '' && option.title === defaultAnswer),
    });
    return {
      ...question,
      value: defaultAnswer || value,
      options: question.options.map(select),
      checkboxes: question.checkboxes.map(select),
    };
  });
}

/**
 * Adds a form to a record. The form is sent along as the user has seen it, since the organization may change
 * it meanwhile. Its questions get client keys, by which they are answered until the server has given them
 * ids.
 */
export function attach(
  template: Template,
  typeId: string,
  answers: Answers,
  marker: 'WOF' | 'INCF',
): { readonly parameters: Parameters; readonly questions: CustomQuestion[] } {
  const keys = new Map<string, string>();
  function keyOf(...ids: readonly string[]): string {
    const path = JSON.stringify(ids);
    const key = keys.get(path) ?? `${marker}${Math.random()}${marker}`;
    keys.set(path, key);
    return key;
  }
  function withKeys(question: CustomQuestion): CustomQuestion {
    const { inputId } = question;
    const withKey = (option: Option) => ({ ...option, externalKey: keyOf(inputId, option.id) });
    return {
      ...question,
      externalKey: keyOf(inputId),
      options: question.options.map(withKey),
      checkboxes: question.checkboxes.map(withKey),
    };
  }
  const sent = {
    ...template,
    categoryIssueId: typeId,
    questions: template.questions.map((one) => ({ ...withKeys(one), value: '' })),
  };
  return {
    parameters: {
      ...answerParameters(template.questions, answers),
      templateJSON: template.onStatus === '' ? '' : JSON.stringify(sent),
    },
    questions: questionsWithAnswers(template.questions, answers).map(withKeys).map(withKeysAsIds),
  };
}

function withKeysAsIds(question: CustomQuestion) {
  const rename = (option: Option) => ({ ...option, idOrig: option.id, id: option.externalKey });
  return {
    ...question,
    inputIdOrig: question.inputId,
    inputId: question.externalKey,
    options: question.options.map(rename),
    checkboxes: question.checkboxes.map(rename),
  };
}
