/** The form of a work order that has to be filled in before it is closed or completed. */
import type { Place } from '../kit/pages.ts';
import { askQuestions, type Asking } from './form-page.ts';
import markup from './form-show-page.html?raw';
import type { Answers } from './question.ts';
import { questionsOf, type WorkOrderForm } from './work-order-form.ts';

export { markup };

declare module '../kit/pages.ts' {
  interface Pages {
    pageFormShow: Asking & { readonly form: WorkOrderForm };
  }
  interface Answers {
    pageFormShow: FormAnswers;
  }
}

type FormAnswers = Answers;

const IDS = {
  title: 'pageFormHeader',
  fields: 'tblGlobalForm',
  cancel: 'btnCancelForm',
  save: 'btnSaveFormGlobal',
};

export function pageFormShowLoaded({ args, answer, signal }: Place<'pageFormShow'>): void {
  void askQuestions(IDS, questionsOf(args.form), args, answer, signal);
}
