/** Tells of the changes that the server doesn't take, and what can be done about them. */
import {
  getUntoldCalls,
  markCallsTold,
  onQueue,
  type RefusedCallInfo,
} from '../core/queue/queue.ts';
import { isEnd } from '../core/queue/told.ts';
import { getPMO } from '../core/session/session.ts';
import { confirm, nalert } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { transition } from '../kit/pages.ts';
import { sayRefusal, sayWhat } from '../kit/say-change.ts';

const SHOW = 2;

/** Tells the user until the signal ends, each change once. */
export function tellRefusals(signal: AbortSignal): void {
  let isTelling = false;
  let knowsThatNoneIsTaken = false;

  async function tellUntold(): Promise<void> {
    // Another window may be the one that they look at.
    if (isTelling || document.hidden) return;
    isTelling = true;
    try {
      for (let calls = await getUntoldCalls(); calls.length > 0; calls = await getUntoldCalls()) {
        const alike = calls.filter(({ isLost }) => isLost === calls[0]!.isLost);
        const answer = await confirm(inWords(alike), STRINGS.LATER_SHOW_BUTTONS);
        if (signal.aborted) return;
        await markCallsTold(alike);
        if (answer === SHOW) await transition('pageQueueList');
      }
    } finally {
      isTelling = false;
    }
  }

  async function tellThatNoneIsTaken(): Promise<void> {
    // Who synchronizes on demand hears of it at the end of a refresh.
    if (knowsThatNoneIsTaken || document.hidden || getPMO().syncMode === 'ON-DEMAND') return;
    knowsThatNoneIsTaken = true;
    await nalert(STRINGS.TAKES_NONE);
  }

  onQueue(({ type }) => {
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
    if (call.follows) return [];
    const all = calls.filter(({ follows }) => follows === call.reqId);
    // Of a record that the server doesn't have there is nothing to go on with.
    const ends = call.call?.creates ? [] : all.filter((one) => isEnd(one.call));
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
