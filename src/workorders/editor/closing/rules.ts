/**
 * What a work order needs before it can be completed or closed, by the rules of its organization, its
 * building and its type of issue. Pending labor and signatures count.
 */
import type { Building } from '../../../buildings/building.ts';
import { touchesKind } from '../../../core/queue/touched-parts.ts';
import type { QueuedWrite } from '../../../core/queue/write.ts';
import type { Session } from '../../../core/session/session.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { flag, text as textOf, type Fields } from '../../../core/text/decode.ts';
import { mayStillClose } from '../../../records/decisions.ts';
import { hasLabor } from '../../../records/labor/labor.ts';
import { summaryFault } from '../../../records/summary/summary-rules.ts';
import { isOpen, type WorkOrder } from '../../work-order.ts';

/** The ways to complete or close a work order, by the server's names. */
export type Closing = 'closeTask' | 'submitCommentandClose' | 'submitCommentandComplete';

export const isCompletion = (closing: Closing) => closing === 'submitCommentandComplete';
export const statusAfter = (closing: Closing) => (isCompletion(closing) ? 'Completed' : 'Closed');

/** Whether somebody has closed, completed or cancelled it already, so that it can't be done any more. */
export const isEndedAlready = (closing: Closing, order: WorkOrder) =>
  !isOpen(order) && !mayStillClose(order.status, statusAfter(closing));

export interface Case {
  readonly order: WorkOrder;
  readonly building: Building | undefined;
  readonly session: Session;
}

/**
 * Whether the order lacks the labor that closing it needs. Completing it needs none. A vendor who leaves closing
 * to the organization books plain hours: labor would bill them at the organization's own rates.
 */
export const lacksLabor = ({ order, session }: Omit<Case, 'building'>) =>
  session.onCloseRequireTimeWO && !leavesClosing(session) && !hasLabor(order.history);

/** Where work is completed, a vendor leaves closing it to the organization. */
export const leavesClosing = ({ vendorEmployee, superVendor, isShowComplete }: Session) =>
  vendorEmployee && !superVendor && isShowComplete;

/** Why it can't be closed with this summary, in the order in which the user is told. */
export function faultsIn(
  closing: Closing,
  { order, building, session }: Case,
  text: string,
): string[] {
  const needsLabor = !isCompletion(closing) && lacksLabor({ order, session });
  const labor = needsLabor ? STRINGS.LABOR_BEFORE_CLOSING : undefined;
  const summary = summaryFault(building, text);
  const issueType = building?.issueTypes.find(({ id }) => id === order.categoryIssueId);
  const needsSignature =
    issueType?.mobileRequireSignature && !order.documents.some((one) => flag(one['isSignature']));
  const signature = needsSignature ? STRINGS.SIGNATURE_REQUIRED : undefined;
  const all = closing === 'closeTask' ? [summary, labor, signature] : [labor, summary, signature];
  return all.filter((fault) => fault !== undefined);
}

/**
 * Whether this refused change is a signature, and the order has another one. `all` are the refused changes:
 * their signatures stay on the order until it is read again.
 */
export function isSignatureReplaced(
  { documents }: WorkOrder,
  refused: QueuedWrite,
  all: readonly QueuedWrite[],
): boolean {
  const names = all.map(({ parameters }) => parameters['b64name']);
  const isOther = (file: Fields) =>
    flag(file['isSignature']) && !names.includes(textOf(file['filename']));
  return touchesKind('signature', refused) && documents.some(isOther);
}
