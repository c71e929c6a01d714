/**
 * What the user can do with a work order now, by the organization's rules and the order's state. All sections
 * ask here, so that none depends on another.
 */
import type { Session } from '../../core/session/session.ts';
import { decimal } from '../../core/text/decode.ts';
import type { Building } from '../../buildings/building.ts';
import type { CommentRules } from '../../records/comments/comment-fields.ts';
import { keepInternalOf } from '../../records/comments/comment-rules.ts';
import { awaitsTime, clockStatus } from '../../timer/tracked.ts';
import { isOpen, type WorkOrder } from '../work-order.ts';
import { leavesClosing } from './closing/rules.ts';
import type { Props } from './section.ts';

/** What must be done before the user can work on the order. */
export type NextStep =
  | 'scheduled'
  | 'acknowledge'
  /** For an order on hold: which step comes after the hold. */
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
  /** Assigning it to anybody. */
  readonly assign: boolean;
  /** Assigning it to themselves, for users who may not choose an assignee. */
  readonly take: boolean;
  readonly photos: boolean;
  /** Flag, Critical and hold. */
  readonly status: boolean;
  readonly editDetails: boolean;
  /** Reading the order's own form. */
  readonly form: boolean;
  /** Answering that form, and the questions of the type of issue. */
  readonly answers: boolean;
  /** The field for hours, or the recorded time. */
  readonly hours: boolean;
  /** Completing or closing it together with the hours. */
  readonly close: boolean;
  /** Closing it from its status section. */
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
  /** The time of the work clock has to be committed before hours can be entered by hand. */
  const isTimed = awaitsTime(props) && !isTimedElsewhere;
  /** Whether users other than the assignee may work on it, too. */
  const isShared =
    !awaitsAcknowledgement &&
    !isOpenEstimate &&
    (order.assignToSelected !== '0' || !session.mustAcknowledge);

  function mayCloseFromStatus(): boolean {
    if (!isShared || order.isHeld || ['Closed', 'Cancelled'].includes(order.status)) return false;
    if (session.vendorEmployee) return !leavesClosing(session);
    return !isTimed && (building?.hasWOMobileClose ?? false);
  }

  function nextStep(): NextStep {
    if (isScheduled) return 'scheduled';
    if (isClosed || !isWorkable) return undefined;
    if (awaitsAcknowledgement) return order.isHeld ? 'resolveToAcknowledge' : 'acknowledge';
    if (order.isHeld) return awaitsArrival ? 'resolveToArrive' : 'resolveToWork';
    if (!awaitsArrival) return undefined;
    // Starting the work clock counts as the arrival.
    return offersClock ? undefined : 'arrive';
  }

  const isUnderWay = isWorkable && !awaitsAcknowledgement && !awaitsArrival;

  return {
    nextStep: nextStep(),
    start: offersClock,
    comment: isUnderWay,
    labor: isShared && !awaitsArrival && !isTimed,
    material: isShared && !awaitsArrival,
    // A user whose clock has counted time on it has to commit that first.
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

/** The rules for comments on this order. */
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
