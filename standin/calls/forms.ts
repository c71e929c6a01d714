/** The forms of issue and incident types: a list with their change codes, and the form of one type. */
import type { FormQuestion, FormTemplate } from '../data/form-templates.ts';
import { listReply } from './lists.ts';
import type { Asked } from './route.ts';
import { sentFlag, sentId } from './wire.ts';

/**
 * Lists form templates in one of two shapes. With ids_only set to 1 it sends the codes of all
 * templates and the types they serve; otherwise it sends the full forms for the type in id_issue.
 * Full forms pass through templateRecord and questionRecord, which number the questions and
 * choices from the template's id.
 */
export function listFormTemplates({ data, parameters }: Asked): object {
  const templates = [...data.formTemplates.values()];
  if (parameters.get('ids_only') === '1') {
    return listReply(data, templates, ({ id, typeIds, code }) => ({
      templateId: sentId(id),
      categoryIssueIds: typeIds,
      fcode: code,
    }));
  }
  const type = Number(parameters.get('id_issue'));
  const asked = templates.filter(({ typeIds }) => typeIds.includes(type));
  return listReply(data, asked, templateRecord);
}

/**
 * Question ids come from the place in the form: the third question of template 12 is 1202, sent as
 * "q_1202". Moving a question therefore changes its id.
 */
function templateRecord({ id, onStatus, note, questions }: FormTemplate): object {
  return {
    templateId: sentId(id),
    onStatus,
    note,
    questions: questions.map((question, index) => questionRecord(question, id * 100 + index)),
  };
}

function questionRecord(question: FormQuestion, id: number): object {
  const { inputType, text, isRequired = false, defaultAnswer = '', choices = [] } = question;
  // The limits are compared with undefined, so a minimum of 0 is still enforced.
  const { maxChars, minNum, maxNum } = question;
  // The first choice of question 1202 gets the id "12020|" followed by its title.
  const options = choices.map((title, index) => ({
    id: `${id * 10 + index}|${title}`,
    title,
    dispName: '',
    selected: false,
  }));
  return {
    inputId: `q_${id}`,
    inputType,
    text,
    isRequired: sentFlag(id, isRequired),
    defaultAnswer,
    value: '',
    enforceMaxChars: maxChars !== undefined,
    maxChars: maxChars ?? '',
    enforceMinNum: minNum !== undefined,
    minNum: minNum ?? '',
    enforceMaxNum: maxNum !== undefined,
    maxNum: maxNum ?? '',
    ...(inputType === 'multipleAnswerCheckbox'
      ? { mpId: `mp_${id}`, checkboxes: options }
      : { options }),
  };
}
