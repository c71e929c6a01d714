/**
 * What becomes of the first call that waits. Whatever goes wrong, it stays first and goes out again
 * under the same number, until it is clear that the server means this call and no other.
 *
 *     it goes out
 *     ├─ taken ─────────────────────────────▶ removed; the next one
 *     └─ another answer, or none
 *        ├─ the server answers nothing else as it should ─▶ all wait
 *        └─ it does: that counts against the call
 *           ├─ fewer than three times, or in less than half a minute ─▶ all wait
 *           ├─ the server was only asked what it has of the record ─▶ it goes out as the phone knows it
 *           ├─ it is a photo that never gets through ─▶ it stays; the next one
 *           ├─ the server says no ──────────▶ set aside; the next one
 *           └─ it is in trouble, perhaps with all changes: another call goes out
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
import { allRefused, outdate, setAside, type End } from '../refused.ts';
import { all, first, isWaiting, remove, type Kept } from '../table.ts';
import { isEnd } from '../told.ts';
import { madeBy, needsOf, photoOf } from '../write.ts';

let last = { number: 0, reply: '' };

/** What the server has replied to a call, if that was the last one that it didn't take. */
export function getLastReply(number: number): string {
  return last.number === number ? last.reply : '';
}

/** Sends a call, and answers the one that is first then. Fails with the reason why all wait. */
export async function deliver(turn: Turn, call: Kept): Promise<Kept | undefined> {
  // What is added to a refused record joins it without a word, but nobody may take one for over that isn't.
  if (await hangsOnRefused(turn, call)) return giveUp(turn, call, { isTold: !isEnd(call.write) });
  return settle(turn, call, await attempt(turn, call));
}

function settle(turn: Turn, call: Kept, answer: Answer, isOnlyOne = false) {
  return answer.verdict === 'taken' ? takeOff(turn, call) : weigh(turn, call, answer, isOnlyOne);
}

async function takeOff({ owner, past }: Turn, call: Kept): Promise<Kept | undefined> {
  const { removed, next, isOwing, hasRefused } = await remove(owner, call.number, past);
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
  const isMeant = await isInOrder();
  turn.signal.throwIfAborted();
  if (!isMeant) throw failure;

  const isNo = verdict === 'no';
  const tries = await countTry(call.number, isUnread ? 'reads' : isNo ? 'noes' : 'troubles');
  // The user may have deleted it meanwhile.
  if (!tries) return first(turn.owner, turn.past);
  // Only the session may have been dead.
  if (tries.count === 1 && (isNo || verdict === 'dead session')) return call;
  if (!isEnough(tries)) throw failure;
  if (isUnread) return settle(turn, call, await attempt(turn, call, true), isOnlyOne);

  const { status } = failure;
  if (goPast(turn, call, verdict)) return first(turn.owner, turn.past);
  if (isNo || isOnlyOne) return giveUp(turn, call, reply ? { reply } : { status });
  if (!(await isOtherAnswered(turn, call))) {
    // The network may have gone meanwhile.
    if (await isInOrder()) tellQueue({ type: 'declined' });
    throw new RequestFailure('refused', status);
  }
  return settle(turn, call, await attempt(turn, call), true);
}

/** A photo may only be too much for a weak network: for now the others go past it. */
function goPast({ past }: Turn, { number, write }: Kept, verdict: Answer['verdict']): boolean {
  const isTooMuch = verdict === 'no network' && photoOf(write) !== undefined;
  if (isTooMuch) past.add(number);
  return isTooMuch;
}

/** Sends another before its turn. */
async function isOtherAnswered(turn: Turn, call: Kept): Promise<boolean> {
  const other = await nextBeside(turn, call);
  if (!other) return false;
  const { verdict, isUnread } = await attempt(turn, other);
  if (verdict === 'lost') await giveUp(turn, other, { isLost: true });
  if (verdict === 'lost' || goPast(turn, other, verdict)) return isOtherAnswered(turn, call);
  if (verdict === 'taken') await takeOff(turn, other);
  return isAnswer(verdict) && !isUnread;
}

async function hangsOnRefused({ owner }: Turn, { write, after }: Kept): Promise<boolean> {
  const needed = needsOf(write);
  if (needed.length + after.length === 0) return false;
  const refused = await allRefused(owner);
  return refused.some(
    ({ number, isOutdated, write: one }) =>
      (after.includes(number) && !isOutdated) || needed.includes(madeBy(one) ?? ''),
  );
}

/** Sets a call aside, with all that hangs on it. */
async function giveUp({ owner, past }: Turn, call: Kept, end: End): Promise<Kept | undefined> {
  const calls = withFollowers(await all(owner), call);
  await setAside(calls, end);
  for (const { write } of calls) tellWrite('refused', write);
  if (!(await isWaiting(owner, false))) tellQueue({ type: 'drained' });
  return first(owner, past);
}
