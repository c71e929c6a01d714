/** Where a work order is closed from its status, with a summary of what was done. */
import type { OpenPage } from '../../../kit/pages.ts';
import { summarize } from '../../../records/summary/work-summary.ts';
import markup from './close-task-summary-page.html?raw';
import { endingOf, type ToEnd } from './end-work-order.ts';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageCloseTaskSummary: ToEnd;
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
  void summarize(IDS, endingOf(opened.args, 'closeTask'), opened);
}
