/**
 * What a work order offers to its reader, decided by the organization's rules and the order's own
 * state alone. Each part of the editor asks here; none asks another part.
 */
import type { Session } from '../../core/session/session.ts';
import { decimal } from '../../core/text/decode.ts';
import type { Building } from '../../buildings/building.ts';
import type { CommentRules } from '../../records/comments/comment-fields.ts';
import { keepInternalOf } from '../../records/comments/comment-rules.ts';
import { awaitsTime, clockStatus } from '../../timer/tracked.ts';
import { isOpen, type WorkOrder } from '../work-order.ts';
import type { Props } from './section.ts';

/** What a work order asks for before it can be worked on. */
export type NextStep =
  | 'scheduled'
  | 'acknowledge'
  /** A held one goes on where it stopped. */
  | 'resolveToAcknowledge'
  | 'arrive'
  | 'resolveToArrive'
  | 'resolveToWork'
  | undefined;

interface Offers {
  readonly nextStep: NextStep;
  /** Starting the work clock. */
  readonly start: boolean;
  readonly comment: boolean;
  readonly labor: boolean;
  readonly material: boolean;
  /** Giving it to whomever the user chooses. */
  readonly assign: boolean;
  /** Taking it, for those who may not choose. */
  readonly take: boolean;
  readonly photos: boolean;
  /** Flag, Critical and hold. */
  readonly status: boolean;
  readonly editDetails: boolean;
  /** The order's own form, which others than its assignee read. */
  readonly form: boolean;
  /** Answering it, and the questions of its type. */
  readonly answers: boolean;
  /** Hours beside the way to its end. */
  readonly hours: boolean;
  /** Completing or closing it with them. */
  readonly close: boolean;
  /** Closing it from its status. */
  readonly closeFromStatus: boolean;
}

export function offersOf(props: Pick<Props, 'record' | 'session' | 'building' | 'timer'>): Offers {
  const { record: order, session, building } = props;
  const isMine = order.assignToSelected === session.lprty;
  const isOpenEstimate = order.estimateIssue && order.estimateOpen;
  const awaitsAcknowledgement = session.mustAcknowledge && !order.hasAcknowledged;
  const awaitsArrival = session.mustArrive && !order.hasArrived;
  const isWorkable = isMine && !isOpenEstimate;
  const isScheduled = order.status === 'Scheduled';
  const isClosed = !isOpen(order);
  const isClockNew = clockStatus(props) === 'start';
  const offersClock = isClockNew && isWorkable && !awaitsAcknowledgement && !isClosed;
  /** Its time was committed on another phone, the user’s own or a colleague’s. */
  const isTimedElsewhere = isClockNew && decimal(order.timeTrackingOrigHours) > 0;
  /** Hours come from a clock first, then by hand. */
  const isTimed = awaitsTime(props) && !isTimedElsewhere;
  /** Others than the assignee may help, too. */
  const isShared =
    !awaitsAcknowledgement &&
    !isOpenEstimate &&
    (order.assignToSelected !== '0' || !session.mustAcknowledge);

  function mayCloseFromStatus(): boolean {
    if (!isShared || order.isHeld || ['Closed', 'Cancelled'].includes(order.status)) return false;
    if (!session.vendorEmployee) return !isTimed && (building?.hasWOMobileClose ?? false);
    // Where work is completed, a vendor leaves closing it to the organization.
    return session.superVendor || !session.isShowComplete;
  }

  function nextStep(): NextStep {
    if (isScheduled) return 'scheduled';
    if (isClosed || !isWorkable) return undefined;
    if (awaitsAcknowledgement) return order.isHeld ? 'resolveToAcknowledge' : 'acknowledge';
    if (order.isHeld) return awaitsArrival ? 'resolveToArrive' : 'resolveToWork';
    if (!awaitsArrival) return undefined;
    // Who starts the clock has arrived.
    return offersClock ? undefined : 'arrive';
  }

  const isUnderWay = isWorkable && !awaitsAcknowledgement && !awaitsArrival;

  return {
    nextStep: nextStep(),
    start: offersClock,
    comment: isUnderWay,
    labor: isShared && !awaitsArrival && !isTimed,
    material: isShared && !awaitsArrival,
    // Whoever has counted time on it commits that first.
    assign: session.canAssign && !isScheduled && !(isMine && isTimed && !isClockNew),
    take: !session.canAssign && !isScheduled && !isMine,
    photos: isShared && !awaitsArrival,
    status: isShared,
    editDetails: !isScheduled && session.workOrderEdit && !order.isResourceRequest,
    form: order.formData.onStatus === 'new' && !isOpenEstimate,
    answers: isMine && !awaitsAcknowledgement,
    hours: isUnderWay && !isClosed,
    close: isUnderWay && !isClosed && !order.isHeld && !isTimed,
    closeFromStatus: mayCloseFromStatus(),
  };
}

/** What comments on this order may be made of. */
export function commentRules(
  { categoryIssueId }: WorkOrder,
  { quickReplyList }: Session,
  building: Building | undefined,
  isRequired = true,
): CommentRules {
  const issueType = building?.issueTypes.find(({ id }) => id === categoryIssueId);
  return {
    quickReplies: issueType?.quickReply ? quickReplyList : [],
    keepInternal: keepInternalOf(building),
    isRequired,
  };
}
