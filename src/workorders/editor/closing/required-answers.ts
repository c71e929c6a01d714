/** Asks what must be answered before a work order is closed: its own form, and the questions of its type. */
import { STRINGS } from '../../../core/strings/strings.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import { propose, templateOf } from '../../../forms/templates.ts';
import { questionsOf as fieldsOf } from '../../../forms/work-order-form.ts';
import { ask } from '../../../kit/pages.ts';
import type { Write } from '../../../records/save.ts';
import type { WorkOrder } from '../../work-order.ts';
import { answerForm, putQuestions } from '../changes.ts';
import { isCompletion, type Closing } from './rules.ts';

/** Opens a page for each; undefined if the user leaves one without answering. */
export async function askRequiredAnswers(
  order: WorkOrder,
  closing: Closing,
  drafts: { readonly form: string; readonly questions: string },
): Promise<readonly Write<WorkOrder>[] | undefined> {
  const title = isCompletion(closing) ? STRINGS.INFO_BEFORE_COMPLETE : STRINGS.INFO_BEFORE_CLOSING;
  const writes: Write<WorkOrder>[] = [];

  const { formData: form } = order;
  if (
    form.questions.length > 0 &&
    form.onStatus === (isCompletion(closing) ? 'complete' : 'close')
  ) {
    const questions = fieldsOf(form);
    const answers = await ask('pageFormShow', { title, draftKey: drafts.form, questions });
    if (!answers) return undefined;
    writes.push(answerForm(order, answers));
  }

  const template = order.questions.length > 0 ? undefined : await templateOf(order.categoryIssueId);
  const moments = isCompletion(closing) ? ['Completed'] : ['Closed', 'Completed'];
  if (template && moments.includes(template.onStatus ?? '')) {
    const questions = questionsOf(propose(template));
    // A template without questions is sent, too: the server wants to have it on the order.
    const answers =
      questions.length === 0
        ? {}
        : await ask('pageCustomQuestionsShow', { title, draftKey: drafts.questions, questions });
    if (!answers) return undefined;
    writes.push(putQuestions(template, order.categoryIssueId, answers));
  }
  return writes;
}
