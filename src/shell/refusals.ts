/** Tells the user which changes the server has refused, and what they can do about it. */
import { CONST } from '../core/constants.ts';
import { isRecent } from '../core/recent.ts';
import {
  getUnseenRefusals,
  markRefusalsSeen,
  onQueue,
  type RefusedCallInfo,
} from '../core/queue/queue.ts';
import { closesRecord, touchesKind } from '../core/queue/touched-parts.ts';
import { getPMO } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { singleFlight } from '../core/single-flight.ts';
import { confirm, nalert } from '../kit/dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { transition } from '../kit/pages.ts';
import { onForeground } from '../kit/foreground.ts';
import { sayReason, sayRefusal, sayWhat } from '../kit/say-change.ts';

const SHOW = 2;
/**
 * In milliseconds: how long nothing must have been refused. The retries of one call take more than half a
 * minute.
 */
const CALM = 2 * CONST.ONE_MINUTE;

/** The server's reasons that the user has read since it was last calm. */
const readReasons = new Set<string>();

/**
 * Shows each refused change once, until the signal aborts. If a change is refused for a reason that the user
 * has just read, it gets no dialog of its own: it is shown with the next new one, or once it is calm.
 */
export function tellRefusals(signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** When the server last refused something, or the user last read of it. */
  let lastTrouble = 0;
  let knowsServerDeclines = false;

  async function tellNew(): Promise<void> {
    // The user may be looking at another window.
    if (signal.aborted || document.hidden) return;
    // Timers don't run while the phone is in a pocket.
    if (!isRecent(lastTrouble, CALM)) readReasons.clear();
    const calls = await getUnseenRefusals();
    if (calls.every((call) => mayWait(call, calls))) return;
    await tellUnseen();
    if (signal.aborted) return;
    waitForCalm();
    await tellNew();
  }

  /**
   * Starts again with each refusal, but not whenever the user takes the phone out: some do so all the time.
   */
  function waitForCalm(): void {
    clearTimeout(timer);
    timer = setTimeout(tellWaiting, CALM);
    lastTrouble = Date.now();
  }

  function tellWaiting(): void {
    readReasons.clear();
    void tellNew();
  }

  async function tellServerDeclines(): Promise<void> {
    // In ON-DEMAND mode the user is told at the end of a refresh.
    if (knowsServerDeclines || document.hidden || getPMO().syncMode === 'ON-DEMAND') return;
    knowsServerDeclines = true;
    await nalert(STRINGS.TAKES_NONE);
  }

  onQueue((event) => {
    const { type } = event;
    // The user has sent a change once more, and wants to know what comes of it.
    if (type === 'kept' && event.isSentAgain) readReasons.clear();
    if (type === 'refused') {
      void tellNew();
      waitForCalm();
    }
    if (type === 'declined') void tellServerDeclines();
    if (type === 'sent') knowsServerDeclines = false;
  }, signal);
  onForeground(() => void tellNew(), signal);
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    readReasons.clear();
  });
  void tellNew();
}

/** Before a log-out: also shows those that would wait until it is calm. */
export async function tellAllRefusals(): Promise<void> {
  while (await tellUnseen());
}

/** Answers whether there was anything to show. */
const tellUnseen = singleFlight(async () => {
  const signal = stay();
  const unseen = await getUnseenRefusals();
  const calls = unseen.filter((one) => headingOf(one) === headingOf(unseen[0]!));
  if (calls.length === 0) return false;
  const answer = await confirm(inWords(calls), STRINGS.LATER_SHOW_BUTTONS);
  if (signal.aborted) return false;
  for (const call of calls) if (!call.isLost) readReasons.add(sayReason(call));
  await markRefusalsSeen(calls);
  if (answer === SHOW) await transition('pageQueueList');
  return true;
});

/** False for a refused closing or week: the user must hear at once that it is open again. */
function mayWait(call: RefusedCallInfo, calls: readonly RefusedCallInfo[]): boolean {
  const { dependsOnReqId = call.reqId } = call;
  const group = calls.filter(
    (one) => one.reqId === dependsOnReqId || one.dependsOnReqId === dependsOnReqId,
  );
  const isClosing = (one: RefusedCallInfo) =>
    closesRecord(one.write) || (one.dependsOnReqId !== undefined && submitsHours(one));
  return (
    !call.isLost && !call.isConflict && !group.some(isClosing) && readReasons.has(sayReason(call))
  );
}

/** Each kind of refusal is told in a dialog of its own. */
function headingOf({ isLost, isConflict }: RefusedCallInfo): string {
  return isLost ? STRINGS.LOST : isConflict ? STRINGS.DECIDED_SINCE : STRINGS.REFUSED;
}

const NEXT_STEP: Readonly<Record<string, string>> = {
  [STRINGS.LOST]: STRINGS.LOST_ENTER_AGAIN,
  [STRINGS.DECIDED_SINCE]: STRINGS.DECIDE_AGAIN,
  [STRINGS.REFUSED]: STRINGS.REFUSED_STAYS,
};

function inWords(calls: readonly RefusedCallInfo[]): string {
  const heading = headingOf(calls[0]!);
  const lines = calls.flatMap((call) => {
    if (call.dependsOnReqId) return [];
    const dependents = calls.filter(({ dependsOnReqId }) => dependsOnReqId === call.reqId);
    // A refused new record doesn't exist on the server, so it isn't open there again.
    const closings = call.creates ? [] : dependents.filter((one) => closesRecord(one.write));
    const submissions = dependents.filter(submitsHours);
    const others = dependents.length - closings.length - submissions.length;
    return [
      sayRefusal(call),
      ...closings.map(
        (closing) => `${sayWhat(closing)} waits for that: ${closing.subject} is open again.`,
      ),
      ...(submissions.length > 0 ? [STRINGS.WEEK_WAITS] : []),
      ...(others > 0 ? [sayOthers(others)] : []),
    ];
  });
  return [heading, ...lines, '', NEXT_STEP[heading]].join('\n');
}

const submitsHours = ({ write }: RefusedCallInfo) =>
  write !== undefined && touchesKind('submission', write);

/** Dependents are sent or deleted together with the change that they depend on. */
export function sayOthers(count: number): string {
  return count === 1 ? '1 more change goes with it.' : `${count} more changes go with it.`;
}
