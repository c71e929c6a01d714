/**
 * Completes or closes a work order from its summary page. Required answers, summary and hours are stored in
 * one transaction and sent in this order. If the user turns back before the end, nothing is saved.
 */
import { getBuildingTag } from '../../../buildings/buildings.ts';
import { getChargedBuilding } from '../../../buildings/charges.ts';
import { tenantsKey } from '../../../buildings/tenants.ts';
import { CLOSE } from '../../../core/queue/touched-parts.ts';
import { getPMO } from '../../../core/session/session.ts';
import { agrees, nalert } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import type { Billed } from '../../../records/charges/billing-fields.ts';
import { payersOf } from '../../../records/charges/payers.ts';
import { keepInternalOf } from '../../../records/comments/comment-rules.ts';
import { addHours } from '../../../records/labor/hours.ts';
import { addHoursAsLabor, hoursLabel, withLaborSentAgain } from '../../../records/labor/labor.ts';
import { withNumber } from '../../../records/reference.ts';
import { askAboutNewAssignee } from '../../../records/summary/new-assignee.ts';
import type { SummaryPage } from '../../../records/summary/work-summary.ts';
import { readTimer } from '../../../timer/clocks.ts';
import { confirmDiscard } from '../../../timer/losing-time.ts';
import { workOrders } from '../../repository.ts';
import { assigneeOf, sayClosed, type WorkOrder } from '../../work-order.ts';
import { closeWork } from '../changes.ts';
import { sign } from '../signature/sign.ts';
import { closingDrafts } from './drafts.ts';
import { askRequiredAnswers } from './required-answers.ts';
import {
  statusAfter,
  faultsIn,
  isEndedAlready,
  isCompletion,
  isSignatureReplaced,
  lacksLabor,
  type Case,
  type Closing,
} from './rules.ts';

export interface ToClose {
  /** As it is on screen. */
  readonly order: WorkOrder;
  readonly draftKey: string;
}

/** With `hasHours` there is a field for hours beside the button: they are sent even if it is empty. */
export function summaryPageOf(
  { order, draftKey }: ToClose,
  closing: Closing,
  hasHours = false,
): SummaryPage<WorkOrder, Case & Billed> {
  const { serviceRequestId: id, buildingId, tenantId } = order;
  const drafts = closingDrafts(draftKey);
  const verb = isCompletion(closing) ? 'Complete' : 'Close';
  const mayCloseFor = askAboutNewAssignee(assigneeOf(order), 'work order', verb);
  /** The user knows that others have closed it. */
  let isEndKnown = false;

  /** Checks the stored order: others may have changed it since the page opened. */
  async function mayCloseNow(): Promise<boolean> {
    const stored = await workOrders.read(id);
    if (stored && isEndedAlready(closing, stored)) {
      const question = `${sayClosed(stored)} ${STRINGS.SEND_TO_CLOSED}`;
      isEndKnown ||= await agrees(question, STRINGS.CANCEL_SEND_BUTTONS);
      return isEndKnown;
    }
    if (stored?.isHeld) {
      await nalert(STRINGS.RESOLVE_HOLD_FIRST);
      return false;
    }
    return mayCloseFor(stored && assigneeOf(stored));
  }

  return {
    title: `${verb} Task`,
    kind: workOrders,
    draftKey,
    drafts,
    saved: order.workSummary,
    source: {
      keys: [workOrders.key(id), getBuildingTag(buildingId), tenantsKey(buildingId)],
      async read() {
        const [stored, building] = await Promise.all([
          workOrders.read(id),
          getChargedBuilding(buildingId, tenantId),
        ]);
        const payers = await payersOf(building);
        const present = await withLaborSentAgain(workOrders, stored ?? order);
        return { order: present, building, payers, session: getPMO() };
      },
    },
    labor: {
      fault: STRINGS.LABOR_BEFORE_CLOSING,
      label: (record) => hoursLabel(record.order.history),
      isLacking: lacksLabor,
    },
    remedies: {
      [STRINGS.SIGNATURE_REQUIRED]: (record) => ({
        label: 'Add Signature',
        run: () => sign(record.order),
      }),
    },
    faultsIn: (record, text) => faultsIn(closing, record, text),
    mayClose: mayCloseNow,
    async toClosing({ order: present, building }, summary) {
      // If others have closed it since the page opened, theirs stays, and the user's summary becomes a comment.
      const record = { ...present, status: order.status, workSummary: order.workSummary };
      // Users who may close it before they have committed their clock's time are asked about that time.
      const discardClock = await confirmDiscard((await readTimer(record)).clock);
      const answers = discardClock && (await askRequiredAnswers(record, closing, drafts));
      if (!answers) return undefined;
      // Answering takes a while, so it is checked again.
      if (answers.length > 0 && !(await mayCloseNow())) return undefined;
      const sendsHours = !summary.labor && (hasHours || summary.hours !== '');
      const done = isEndKnown ? 'Saved' : statusAfter(closing);
      return {
        record,
        writes: [
          ...(summary.labor ? [addHoursAsLabor(summary.labor, building)] : []),
          ...answers,
          closeWork(closing, summary, keepInternalOf(building).default),
          // Hours are sent with the new status, so they depend on the closing.
          ...(sendsHours
            ? [{ ...addHours(summary.hours, statusAfter(closing)), dependsOn: [CLOSE] }]
            : []),
        ],
        alongside: discardClock,
        isReplaced: (refused, all) => isSignatureReplaced(record, refused, all),
        done: `${done}: ${withNumber(record.categoryIssue, record)}`,
      };
    },
  };
}
