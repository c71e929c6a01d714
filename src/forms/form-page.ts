/** Questions on a page of their own, before a record goes on. What was answered stays until it is saved. */
import { render } from 'lit-html';
import { bindEvent, getDOM } from '../kit/controls/binding.ts';
import { draft } from '../kit/drafts.ts';
import { goBackOne } from '../kit/pages.ts';
import { answerFields, takeAnswers } from './answer-fields.ts';
import type { Answers, Question } from './question.ts';

export interface Asking {
  /** Why they are asked. */
  readonly title: string;
  readonly draftKey: string;
}

interface Ids {
  readonly title: string;
  readonly fields: string;
  readonly cancel: string;
  readonly save: string;
}

export async function askQuestions(
  ids: Ids,
  questions: readonly Question[],
  { title, draftKey }: Asking,
  answer: (answers: Answers) => unknown,
  signal: AbortSignal,
): Promise<void> {
  getDOM(ids.title).textContent = title;
  bindEvent(ids.cancel, 'click', goBackOne);
  const [fields, save] = [getDOM(ids.fields), getDOM(ids.save)];
  const entered = await draft<Answers>(draftKey, {}, signal);
  render(answerFields(questions, entered), fields);
  bindEvent(save, 'click', async () => {
    const answers = await takeAnswers(questions, entered.value);
    if (answers) await answer(answers);
  });
}
