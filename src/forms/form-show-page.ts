/** The form of a work order that has to be filled in before it is closed or completed. */
import type { OpenPage } from '../kit/pages.ts';
import { askQuestions } from './form-page.ts';
import markup from './form-show-page.html?raw';

export { markup };

const IDS = {
  title: 'pageFormHeader',
  fields: 'tblGlobalForm',
  cancel: 'btnCancelForm',
  save: 'btnSaveFormGlobal',
};

export const pageFormShowLoaded = (opened: OpenPage<'pageFormShow'>) =>
  void askQuestions(IDS, opened);
