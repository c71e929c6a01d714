/** Tells of the changes that the server doesn't take, and what can be done about them. */
import { CONST } from '../core/constants.ts';
import {
  getUnseenRefusals,
  markRefusalsSeen,
  onQueue,
  type RefusedCallInfo,
} from '../core/queue/queue.ts';
import { closesRecord } from '../core/queue/touched-parts.ts';
import { isRecent } from '../core/recent.ts';
import { getPMO } from '../core/session/session.ts';
import { confirm, nalert } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { transition } from '../kit/pages.ts';
import { sayReason, sayRefusal, sayWhat } from '../kit/say-change.ts';

const SHOW = 2;
/** In milliseconds. What the server says again before that needs no other dialog: it stands where it was entered. */
const SOON = 60 * CONST.ONE_MINUTE;

/** Tells the user until the signal ends, each change once. */
export function tellRefusals(signal: AbortSignal): void {
  let isTelling = false;
  /** When the server has said last what the user has heard. */
  const heard = new Map<string, number>();
  let knowsThatNoneIsTaken = false;

  async function tellUntold(): Promise<void> {
    // Another window may be the one that they look at.
    if (isTelling || document.hidden) return;
    isTelling = true;
    try {
      for (
        let calls = await getUnseenRefusals();
        calls.length > 0;
        calls = await getUnseenRefusals()
      ) {
        const known = calls.filter((call) => isKnown(call, calls));
        if (known.length > 0) await noteTold(known);
        else await tell(calls.filter(({ isLost }) => isLost === calls[0]!.isLost));
        if (signal.aborted) return;
      }
    } finally {
      isTelling = false;
    }
  }

  async function tell(calls: readonly RefusedCallInfo[]): Promise<void> {
    const answer = await confirm(inWords(calls), STRINGS.LATER_SHOW_BUTTONS);
    if (signal.aborted) return;
    await noteTold(calls);
    if (answer === SHOW) await transition('pageQueueList');
  }

  async function noteTold(calls: readonly RefusedCallInfo[]): Promise<void> {
    for (const call of calls) if (!call.isLost) heard.set(sayReason(call), Date.now());
    await markRefusalsSeen(calls);
  }

  /** Whoever takes a record or a week for over hears in any case that it isn't. */
  function isKnown(call: RefusedCallInfo, calls: readonly RefusedCallInfo[]): boolean {
    const { dependsOnReqId = call.reqId } = call;
    const group = calls.filter(
      (one) => one.reqId === dependsOnReqId || one.dependsOnReqId === dependsOnReqId,
    );
    const isOver = (one: RefusedCallInfo) =>
      closesRecord(one.call) || (one.dependsOnReqId && one.call?.dependsOn);
    if (call.isLost || group.some(isOver)) return false;
    return isRecent(heard.get(sayReason(call)) ?? 0, SOON);
  }

  async function tellThatNoneIsTaken(): Promise<void> {
    // Who synchronizes on demand hears of it at the end of a refresh.
    if (knowsThatNoneIsTaken || document.hidden || getPMO().syncMode === 'ON-DEMAND') return;
    knowsThatNoneIsTaken = true;
    await nalert(STRINGS.TAKES_NONE);
  }

  onQueue((news) => {
    const { type } = news;
    // Whoever has something sent once more wants to know what comes of it.
    if (type === 'kept' && news.isAgain) heard.clear();
    if (type === 'refused') void tellUntold();
    if (type === 'declined') void tellThatNoneIsTaken();
    if (type === 'sent') knowsThatNoneIsTaken = false;
  }, signal);
  document.addEventListener('visibilitychange', () => void tellUntold(), { signal });
  void tellUntold();
}

function inWords(calls: readonly RefusedCallInfo[]): string {
  const [what, next] = calls[0]!.isLost
    ? [STRINGS.LOST, STRINGS.LOST_ENTER_AGAIN]
    : [STRINGS.REFUSED, STRINGS.REFUSED_STAYS];
  const lines = calls.flatMap((call) => {
    if (call.dependsOnReqId) return [];
    const all = calls.filter(({ dependsOnReqId }) => dependsOnReqId === call.reqId);
    // Of a record that the server doesn't have there is nothing to go on with.
    const ends = call.call?.creates ? [] : all.filter((one) => closesRecord(one.call));
    const others = all.length - ends.length;
    return [
      sayRefusal(call),
      ...ends.map((end) => `${sayWhat(end)} waits for that: ${end.subject} is open again.`),
      ...(others > 0 ? [sayOthers(others)] : []),
    ];
  });
  return [what, ...lines, '', next].join('\n');
}

/** What was done with a new record goes its way. */
export function sayOthers(count: number): string {
  return count === 1 ? '1 more change goes with it.' : `${count} more changes go with it.`;
}
