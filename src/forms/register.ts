/** Registers the pages of forms, and their loader. */
import { registerPages } from '../kit/pages.ts';
import { registerData } from '../sync/modules.ts';
import { loadIncidentTemplates } from './load-templates.ts';

export function registerForms(): void {
  registerPages({
    pageFormShow: () => import('./form-show-page.ts'),
    pageCustomQuestionsShow: () => import('./custom-questions-show-page.ts'),
  });
  registerData({ loaders: { loadIncidentTemplates } });
}
