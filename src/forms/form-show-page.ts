/** The form of a work order that has to be filled in before it is closed or completed. */
import type { Place } from '../kit/pages.ts';
import { askQuestions } from './form-page.ts';
import markup from './form-show-page.html?raw';

export { markup };

const IDS = {
  title: 'pageFormHeader',
  fields: 'tblGlobalForm',
  cancel: 'btnCancelForm',
  save: 'btnSaveFormGlobal',
};

export const pageFormShowLoaded = (place: Place<'pageFormShow'>) => void askQuestions(IDS, place);
