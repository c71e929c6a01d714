/** The organization's questions that a record's type asks before it is closed or completed. */
import type { OpenPage } from '../kit/pages.ts';
import markup from './custom-questions-show-page.html?raw';
import { askQuestions } from './form-page.ts';

export { markup };

const IDS = {
  title: 'pageCQHeader',
  fields: 'divCQForm',
  cancel: 'btnCQCancel',
  save: 'btnCQSave',
};

export const pageCustomQuestionsShowLoaded = (opened: OpenPage<'pageCustomQuestionsShow'>) =>
  void askQuestions(IDS, opened);
