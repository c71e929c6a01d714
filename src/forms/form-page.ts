/**
 * A page with questions that have to be answered before a record can be saved or closed. The answers are a
 * draft until then.
 */
import { render } from 'lit-html';
import { bindEvent, getDOM } from '../kit/controls/binding.ts';
import { draft } from '../kit/drafts.ts';
import { goBackOne, type OpenPage } from '../kit/pages.ts';
import { draftFields, takeAnswers } from './answer-fields.ts';
import type { Answers, Question } from './question.ts';

interface Asking {
  /** Says why they are asked. */
  readonly title: string;
  readonly draftKey: string;
  readonly questions: readonly Question[];
}
type Entered = Answers;

declare module '../kit/pages.ts' {
  interface Pages {
    pageFormShow: Asking;
    pageCustomQuestionsShow: Asking;
  }
  interface Answers {
    pageFormShow: Entered;
    pageCustomQuestionsShow: Entered;
  }
}

interface Ids {
  readonly title: string;
  readonly fields: string;
  readonly cancel: string;
  readonly save: string;
}

type FormPage = OpenPage<'pageFormShow'> | OpenPage<'pageCustomQuestionsShow'>;

export async function askQuestions(ids: Ids, { args, answer, signal }: FormPage): Promise<void> {
  const { title, draftKey, questions } = args;
  getDOM(ids.title).textContent = title;
  bindEvent(ids.cancel, 'click', goBackOne);
  const [fields, save] = [getDOM(ids.fields), getDOM(ids.save)];
  const entered = await draft<Answers>(draftKey, {}, signal);
  render(draftFields(questions, entered), fields);
  bindEvent(save, 'click', async () => {
    const answers = await takeAnswers(questions, entered.value);
    if (answers) await answer(answers);
  });
}
