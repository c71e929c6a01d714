/** Tells of the changes that the server doesn't take, and what can be done about them. */
import { CONST } from '../core/constants.ts';
import { isRecent } from '../core/recent.ts';
import {
  getUnseenRefusals,
  markRefusalsSeen,
  onQueue,
  type RefusedCallInfo,
} from '../core/queue/queue.ts';
import { closesRecord } from '../core/queue/touched-parts.ts';
import { getPMO } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import { singleFlight } from '../core/single-flight.ts';
import { confirm, nalert } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { transition } from '../kit/pages.ts';
import { sayReason, sayRefusal, sayWhat } from '../kit/say-change.ts';

const SHOW = 2;
/** In milliseconds, without another refusal: the server takes more than half a minute for each. */
const CALM = 2 * CONST.ONE_MINUTE;

/** The server's words that the user has read since it was last calm. */
const heard = new Set<string>();

/**
 * Tells the user until the signal ends, each change once. What the server says again soon needs no dialog of its
 * own: it is told with the next one, or together with others as soon as it is calm.
 */
export function tellRefusals(signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** When the server has refused something last, or the user has heard of it. */
  let lastTrouble = 0;
  let knowsThatNoneIsTaken = false;

  async function tellNew(): Promise<void> {
    // Another window may be the one that they look at.
    if (signal.aborted || document.hidden) return;
    // In a pocket no timer runs.
    if (!isRecent(lastTrouble, CALM)) heard.clear();
    const calls = await getUnseenRefusals();
    if (calls.every((call) => mayWait(call, calls))) return;
    await tellUnseen();
    if (signal.aborted) return;
    waitForCalm();
    await tellNew();
  }

  /** Begins anew with each trouble, and not when the user takes the phone out: many do so all the time. */
  function waitForCalm(): void {
    clearTimeout(timer);
    timer = setTimeout(tellWaiting, CALM);
    lastTrouble = Date.now();
  }

  function tellWaiting(): void {
    heard.clear();
    void tellNew();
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
    if (type === 'refused') {
      void tellNew();
      waitForCalm();
    }
    if (type === 'declined') void tellThatNoneIsTaken();
    if (type === 'sent') knowsThatNoneIsTaken = false;
  }, signal);
  document.addEventListener('visibilitychange', () => void tellNew(), { signal });
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    heard.clear();
  });
  void tellNew();
}

/** Whoever leaves hears first of all that still waits for a calm moment. */
export async function tellAllRefusals(): Promise<void> {
  while (await tellUnseen());
}

/** Whether there was anything to tell. */
const tellUnseen = singleFlight(async () => {
  const signal = stay();
  const unseen = await getUnseenRefusals();
  const calls = unseen.filter(({ isLost }) => isLost === unseen[0]!.isLost);
  if (calls.length === 0) return false;
  const answer = await confirm(inWords(calls), STRINGS.LATER_SHOW_BUTTONS);
  if (signal.aborted) return false;
  for (const call of calls) if (!call.isLost) heard.add(sayReason(call));
  await markRefusalsSeen(calls);
  if (answer === SHOW) await transition('pageQueueList');
  return true;
});

/** Whoever takes a record or a week for over hears at once that it isn't. */
function mayWait(call: RefusedCallInfo, calls: readonly RefusedCallInfo[]): boolean {
  const { dependsOnReqId = call.reqId } = call;
  const group = calls.filter(
    (one) => one.reqId === dependsOnReqId || one.dependsOnReqId === dependsOnReqId,
  );
  const isOver = (one: RefusedCallInfo) =>
    closesRecord(one.call) || (one.dependsOnReqId && one.call?.dependsOn);
  return !call.isLost && !group.some(isOver) && heard.has(sayReason(call));
}

function inWords(calls: readonly RefusedCallInfo[]): string {
  const [what, next] = calls[0]!.isLost
    ? [STRINGS.LOST, STRINGS.LOST_ENTER_AGAIN]
    : [STRINGS.REFUSED, STRINGS.REFUSED_STAYS];
  const lines = calls.flatMap((call) => {
    if (call.dependsOnReqId) return [];
    const all = calls.filter(({ dependsOnReqId }) => dependsOnReqId === call.reqId);
    // Of a record that the server doesn't have there is nothing to go on with.
    const ends = call.creates ? [] : all.filter((one) => closesRecord(one.call));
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
