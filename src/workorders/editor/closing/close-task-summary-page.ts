/** The summary page that closes a work order from its status section. */
import type { OpenPage } from '../../../kit/pages.ts';
import { showSummaryPage } from '../../../records/summary/work-summary.ts';
import markup from './close-task-summary-page.html?raw';
import { summaryPageOf, type ToClose } from './close-work-order.ts';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageCloseTaskSummary: ToClose;
  }
}

const IDS = {
  title: 'closeTaskSummaryPageTitle',
  cancel: 'btnBackFromCloseTaskSummaryPage',
  fields: 'closeTaskSummaryFields',
  text: 'txtPageCloseTaskSummaryField',
  hours: 'txtPageCloseTaskHours',
  billTo: 'ddPageCloseTaskBillTo',
  label: 'txtSaveCloseTaskSummaryPageText',
  optional: 'txtPageCloseTaskSummaryFieldOptional',
  billable: { tick: 'chkBillableNote2', holder: 'billableNote2Wrap' },
  action: 'btnAddSummaryForCloseTaskAction',
  actionLabel: 'lblAddSummaryForCloseTaskAction',
};

export function pageCloseTaskSummaryLoaded(opened: OpenPage<'pageCloseTaskSummary'>): void {
  void showSummaryPage(IDS, summaryPageOf(opened.args, 'closeTask'), opened);
}
