/** The summary page that completes or closes a work order together with its hours. */
import { getPMO } from '../../../core/session/session.ts';
import type { OpenPage } from '../../../kit/pages.ts';
import { showSummaryPage } from '../../../records/summary/work-summary.ts';
import { summaryPageOf, type ToClose } from './close-work-order.ts';
import markup from './save-complete-wo-summary-page.html?raw';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageSaveCompleteWOSummary: ToClose & {
      /** Whether there is a field for hours beside the button: without one, the work clock has recorded them. */
      readonly hasHours: boolean;
    };
  }
}

const IDS = {
  title: 'saveCompleteWOSummaryPageTitle',
  cancel: 'btnBackFromSaveCompleteWOSummaryPage',
  fields: 'saveCompleteWOSummaryFields',
  text: 'txtSaveCompleteWOSummaryPageField',
  hours: 'txtSaveCompleteWOHours',
  billTo: 'ddSaveCompleteWOBillTo',
  label: 'txtSaveCompleteWOSummaryPageText',
  optional: 'txtSaveCompleteWOSummaryPageFieldOptional',
  billable: { tick: 'chkBillableNote1', holder: 'billableNote1Wrap' },
  action: 'btnSaveCompleteWOSummary',
  actionLabel: 'lblSaveCompleteWOSummary',
};

export function pageSaveCompleteWOSummaryLoaded(
  opened: OpenPage<'pageSaveCompleteWOSummary'>,
): void {
  const closing = getPMO().isShowComplete ? 'submitCommentandComplete' : 'submitCommentandClose';
  void showSummaryPage(IDS, summaryPageOf(opened.args, closing, opened.args.hasHours), opened);
}
