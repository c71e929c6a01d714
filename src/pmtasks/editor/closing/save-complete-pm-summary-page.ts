/** The summary page that completes or closes a PM task, whichever its building does. */
import type { OpenPage } from '../../../kit/pages.ts';
import { showSummaryPage } from '../../../records/summary/work-summary.ts';
import { summaryPageOf, type ToClose } from './close-pm-task.ts';
import markup from './save-complete-pm-summary-page.html?raw';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageSaveCompletePMSummary: ToClose;
  }
}

const IDS = {
  title: 'saveCompletePMSummaryPageTitle',
  cancel: 'btnBackFromSaveCompletePMSummaryPage',
  fields: 'saveCompletePMSummaryFields',
  text: 'txtSaveCompletePMSummaryPageField',
  hours: 'txtSaveCompletePMHours',
  label: 'txtSaveCompletePMSummaryPageText',
  optional: 'txtSaveCompletePMSummaryPageFieldOptional',
  action: 'btnSaveCompletePMSummary',
  actionLabel: 'lblSaveCompletePMSummary',
};

export function pageSaveCompletePMSummaryLoaded(
  opened: OpenPage<'pageSaveCompletePMSummary'>,
): void {
  void showSummaryPage(IDS, summaryPageOf(opened.args), opened);
}
