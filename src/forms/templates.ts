/** The forms that the organization has for its types of issues and incidents, as the device keeps them. */
import type { Parameters } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { getKV } from '../core/store/store.ts';
import { decodeJSON, Stored } from '../core/store/stored.ts';
import { id, list, record, text } from '../core/text/decode.ts';
import {
  answerParameters,
  questionsWithAnswers,
  decodeQuestion,
  type CustomQuestion,
  type Option,
} from './custom-questions.ts';
import type { Answers } from './question.ts';

export type Template = ReturnType<typeof decodeTemplate>;

/** Which form belongs to which types. */
const templates = new Stored(
  templatesKey,
  (json) =>
    list(record(json)['data'], (entry) => ({
      templateId: id(record(entry)['templateId']),
      categoryIssueIds: list(record(entry)['categoryIssueIds'], id),
    })),
  [],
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
    /** When it is asked: "New", "Closed" or "Completed"; '' where the server puts it on records by itself. */
    onStatus: fields['onStatus'] === undefined ? undefined : text(fields['onStatus']),
    /** What to tell whoever fills it in. */
    note: text(fields['note']),
    questions: list(fields['questions'], decodeQuestion),
  };
}

/** The form of a type; undefined when it has none. */
export async function templateOf(typeId: string): Promise<Template | undefined> {
  const entry = (await templates.read()).find((one) => one.categoryIssueIds.includes(typeId));
  if (!entry) return undefined;
  const reply = decodeJSON(await getKV(templateKey(entry.templateId)));
  const [template] = list(record(reply)['data'], decodeTemplate);
  return template;
}

/** The questions with what the organization proposes for an answer. */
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
 * Puts a form on a record. The server is sent the form as it was asked, whatever has become of it
 * there, with keys under which the record's own questions are answered until it has read them.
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
  function giveKeys(question: CustomQuestion): CustomQuestion {
    const { inputId } = question;
    const give = (option: Option) => ({ ...option, externalKey: keyOf(inputId, option.id) });
    return {
      ...question,
      externalKey: keyOf(inputId),
      options: question.options.map(give),
      checkboxes: question.checkboxes.map(give),
    };
  }
  const sent = {
    ...template,
    categoryIssueId: typeId,
    questions: template.questions.map((one) => ({ ...giveKeys(one), value: '' })),
  };
  return {
    parameters: {
      ...answerParameters(template.questions, answers),
      templateJSON: template.onStatus === '' ? '' : JSON.stringify(sent),
    },
    questions: questionsWithAnswers(template.questions, answers).map(giveKeys).map(goByKeys),
  };
}

function goByKeys(question: CustomQuestion) {
  const rename = (option: Option) => ({ ...option, idOrig: option.id, id: option.externalKey });
  return {
    ...question,
    inputIdOrig: question.inputId,
    inputId: question.externalKey,
    options: question.options.map(rename),
    checkboxes: question.checkboxes.map(rename),
  };
}
