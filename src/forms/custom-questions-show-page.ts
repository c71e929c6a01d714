/** The organization's questions that a record's type asks before it is closed or completed. */
import type { Place } from '../kit/pages.ts';
import { questionsOf, type CustomQuestion } from './custom-questions.ts';
import markup from './custom-questions-show-page.html?raw';
import { askQuestions, type Asking } from './form-page.ts';
import type { Answers } from './question.ts';

export { markup };

declare module '../kit/pages.ts' {
  interface Pages {
    pageCustomQuestionsShow: Asking & { readonly questions: readonly CustomQuestion[] };
  }
  interface Answers {
    pageCustomQuestionsShow: QuestionAnswers;
  }
}

type QuestionAnswers = Answers;

const IDS = {
  title: 'pageCQHeader',
  fields: 'divCQForm',
  cancel: 'btnCQCancel',
  save: 'btnCQSave',
};

export function pageCustomQuestionsShowLoaded({
  args,
  answer,
  signal,
}: Place<'pageCustomQuestionsShow'>): void {
  void askQuestions(IDS, questionsOf(args.questions), args, answer, signal);
}
