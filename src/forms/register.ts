/** Makes the forms known to what loads them. */
import { registerData } from '../sync/modules.ts';
import { loadIncidentTemplates, loadInspectionTemplates } from './load-templates.ts';

export function registerForms(): void {
  registerData({ loaders: { loadIncidentTemplates, loadInspectionTemplates } });
}
