/**
 * What becomes of the first call that waits. Whatever goes wrong, it stays first and goes out again
 * under the same number, until it is clear that the server means this call and no other. A photo holds
 * up nobody meanwhile: it goes last, after a restart, too, and less and less often.
 *
 *     it goes out
 *     ├─ taken ─────────────────────────────▶ removed; the next one
 *     ├─ a photo gets no answer in time ────▶ it goes last from then on; the next one
 *     └─ another answer, or none
 *        ├─ the server answers nothing else as it should ─▶ all wait
 *        ├─ it does, but a photo gets no answer ─▶ it goes last from then on; the next one
 *        └─ it does: that counts against the call
 *           ├─ fewer than three times, or in less than half a minute ─▶ all wait; a photo does so alone
 *           ├─ the server was only asked what it has of the record ─▶ it goes out as the phone knows it
 *           ├─ the server says no ──────────▶ set aside; the next one
 *           └─ it is in trouble, perhaps with all changes: another call goes out, if none was taken since
 *              ├─ that is answered ─▶ the first goes out once more; in vain: set aside; the next one
 *              └─ it isn't, or there is no other: no changes are taken now ─▶ all wait
 *
 * A new record that is set aside takes along whatever was done with it, and what the user will still do.
 */
import { RequestFailure } from '../../requests/failure.ts';
import { isAnswer } from '../../requests/verdict.ts';
import { isInOrder } from '../access.ts';
import { attempt, type Answer, type Turn } from './attempt.ts';
import { nextBeside } from './beside.ts';
import { withFollowers } from '../followers.ts';
import { tellQueue, tellWrite } from '../news.ts';
import { countTry, isEnough } from './patience.ts';
import { beginBreak, endBreak } from './breaks.ts';
import { allRefused, outdate, setAside, type End } from '../refused.ts';
import { all, first, isWaiting, putLast, remove, type Kept } from '../table.ts';
import { isEnd } from '../told.ts';
import { madeBy, needsOf, photoOf } from '../write.ts';

let last = { number: 0, reply: '' };

/** What the server has replied to a call, if that was the last one that it didn't take. */
export function getLastReply(number: number): string {
  return last.number === number ? last.reply : '';
}

/** Sends a call, and answers the one that is first then. Fails with the reason why all wait. */
export async function deliver(turn: Turn, call: Kept): Promise<Kept | undefined> {
  const refused = await refusedBefore(turn, call);
  if (refused) {
    const { reply = '', status } = refused;
    // What is added to a refused record joins it without a word, but nobody may take one for over that isn't.
    const isTold = !isEnd(call.write);
    return giveUp(turn, call, { reply, ...(status !== undefined && { status }), isTold });
  }
  return settle(turn, call, await attempt(turn, call));
}

function settle(turn: Turn, call: Kept, answer: Answer, isOnlyOne = false) {
  return answer.verdict === 'taken' ? takeOff(turn, call) : weigh(turn, call, answer, isOnlyOne);
}

async function takeOff(turn: Turn, call: Kept): Promise<Kept | undefined> {
  const { owner } = turn;
  const { removed, next, isOwing, hasRefused } = await remove(turn, call.number);
  taken += 1;
  if (hasRefused) await outdate(owner, call);
  if (removed) tellWrite('sent', call.write);
  if (removed && !isOwing) tellQueue({ type: 'drained' });
  return next;
}

async function weigh(
  turn: Turn,
  call: Kept,
  { verdict, reply, failure, isUnread }: Answer,
  isOnlyOne: boolean,
): Promise<Kept | undefined> {
  if (verdict === 'lost') return giveUp(turn, call, { isLost: true });
  if (!isUnread) last = { number: call.number, reply };
  const isPhoto = photoOf(call.write) !== undefined;
  if (isPhoto && failure.reason === 'timeout') return goPast(turn, call, failure);
  const isMeant = await isInOrder();
  turn.signal.throwIfAborted();
  if (!isMeant) throw failure;
  // It may only be too much for a weak network.
  if (isPhoto && verdict === 'no network') return goPast(turn, call, failure);

  const isNo = verdict === 'no';
  const tries = await countTry(call.number, isUnread ? 'reads' : isNo ? 'noes' : 'troubles');
  // The user may have deleted it meanwhile.
  if (!tries) return first(turn);
  // Only the session may have been dead.
  if (tries.count === 1 && (isNo || verdict === 'dead session')) return call;
  if (!isEnough(tries)) {
    if (isPhoto) return goPast(turn, call, failure);
    throw failure;
  }
  if (isUnread) return settle(turn, call, await attempt(turn, call, true), isOnlyOne);

  const { status } = failure;
  const areOthersTaken = taken > (takenBefore.get(call.number) ?? taken);
  if (isNo || isOnlyOne || areOthersTaken) {
    return giveUp(turn, call, reply ? { reply } : { status });
  }
  if (!(await isOtherAnswered(turn, call))) {
    // The network may have gone meanwhile.
    if (await isInOrder()) tellQueue({ type: 'declined' });
    if (isPhoto) beginBreak(call.number, failure);
    throw new RequestFailure('refused', status);
  }
  return settle(turn, call, await attempt(turn, call), true);
}

/** How many the server has taken in this run: now, and when it first had trouble with a photo. */
let taken = 0;
const takenBefore = new Map<number, number>();

/** Has a photo go last, and not again in this round. Answers the one that is first then. */
async function goPast(
  turn: Turn,
  { number }: Kept,
  failure: RequestFailure,
): Promise<Kept | undefined> {
  if (!takenBefore.has(number)) takenBefore.set(number, taken);
  turn.past.set(number, failure);
  beginBreak(number, failure);
  await putLast(number);
  return first(turn);
}

/** Sends another before its turn. */
async function isOtherAnswered(turn: Turn, call: Kept): Promise<boolean> {
  const other = await nextBeside(turn, call);
  if (!other) return false;
  const { verdict, isUnread, failure } = await attempt(turn, other);
  const isTooMuch = verdict === 'no network' && photoOf(other.write) !== undefined;
  if (verdict === 'lost') await giveUp(turn, other, { isLost: true });
  if (isTooMuch) await goPast(turn, other, failure);
  if (verdict === 'lost' || isTooMuch) return isOtherAnswered(turn, call);
  if (verdict === 'taken') await takeOff(turn, other);
  return isAnswer(verdict) && !isUnread;
}

/** What it hangs on, if the server has refused that. */
async function refusedBefore({ owner }: Turn, { write, after }: Kept): Promise<End | undefined> {
  const needed = needsOf(write);
  if (needed.length + after.length === 0) return undefined;
  const refused = await allRefused(owner);
  return refused.find(
    ({ number, isOutdated, write: one }) =>
      (after.includes(number) && !isOutdated) || needed.includes(madeBy(one) ?? ''),
  );
}

/** Sets a call aside, with all that hangs on it. */
async function giveUp(turn: Turn, call: Kept, end: End): Promise<Kept | undefined> {
  const { owner } = turn;
  const calls = withFollowers(await all(owner), call);
  await setAside(calls, end);
  for (const { number } of calls) {
    takenBefore.delete(number);
    endBreak(number);
  }
  for (const { write } of calls) tellWrite('refused', write);
  if (!(await isWaiting(owner, false))) tellQueue({ type: 'drained' });
  return first(turn);
}
