/**
 * Two phones that leave a basement together may take back what the other has changed. So some seconds after
 * the last change of a kind that tells all of something its record is read once: where a value is again what
 * it was before, the user's is told again, once. Whatever else has become of it stays, and so does all that others
 * do once this phone has lost its network: they may know better by then.
 */
import { CONST } from '../core/constants.ts';
import {
  hasCalls,
  hasCallsInstant,
  makeCall,
  onQueue,
  unsentRecords,
} from '../core/queue/queue.ts';
import { prepareRebase } from '../core/queue/sending/rebase.ts';
import {
  acceptedChanges,
  forgetAccepted,
  type AcceptedChange,
} from '../core/queue/sending/accepted-changes.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import { pMap } from '../core/p-map.ts';
import { makeUpdateRequest } from '../core/reads/reads.ts';
import { onOnline } from '../core/requests/online.ts';
import { judge } from '../core/requests/verdict.ts';
import { commit } from '../core/store/store.ts';
import { quietly } from '../sync/engine/failure.ts';
import { openNetwork } from '../sync/on-demand/mode.ts';

/** By then another phone has sent what it had asked for before. */
const SOON = CONST.TEN_SECONDS;
/**
 * Of three phones two have lost something: were they to look together, the same would happen again. But who
 * has seen a change and taken it back looks after the one that made it, and so has the last word.
 */
const sometimeSoon = () => SOON + Math.random() * CONST.FIVE_SECONDS;

/** Until the signal ends; the client may have ended before it could look. */
export function repairLostUpdates(signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function lookSoon(): void {
    clearTimeout(timer);
    if (!signal.aborted) timer = setTimeout(() => void quietly(lookAgain(signal)), sometimeSoon());
  }
  onQueue(({ type }) => {
    if (type === 'sent') lookSoon();
  }, signal);
  onOnline((online) => {
    if (!online) void quietly(forgetAll());
  }, signal);
  signal.addEventListener('abort', () => clearTimeout(timer));
  lookSoon();
}

async function forgetAll(): Promise<void> {
  await commit((await acceptedChanges()).map(forgetAccepted));
}

async function lookAgain(signal: AbortSignal): Promise<void> {
  const lost: AcceptedChange[] = [];
  async function look(change: AcceptedChange): Promise<void> {
    // What the user has changed since goes out first, and is looked at then.
    if ((await unsentRecords()).has(change.write.recordKey!)) return;
    if (await isUpdateLost(change.write, signal)) lost.push(change);
    else await commit([forgetAccepted(change)]);
  }
  // One after the other they would take too long: they are soon forgotten.
  await pMap(await acceptedChanges(), (change) => quietly(look(change)), CONST.ASYNC_LIMIT);
  if (lost.length === 0) return;

  const isAlone = !(await hasCallsInstant(true));
  const unsent = await unsentRecords();
  // The answers may have come late.
  const remembered = await acceptedChanges();
  const due = lost.filter(
    ({ write, at }) => remembered.some((one) => one.at === at) && !unsent.has(write.recordKey!),
  );
  if (due.length === 0 || signal.aborted) return;
  // Another window may do the same: the second one to go out finds nothing to tell.
  const writes = due.map(({ write }) => write);
  await makeCall(writes, due.map(forgetAccepted));
  // The user has had it sent. What they keep back doesn't go along.
  if (isAlone) await openNetwork(hasCalls);
}

async function isUpdateLost(write: QueuedWrite, signal: AbortSignal): Promise<boolean> {
  const rebase = await prepareRebase(write);
  if (!rebase) return false;
  const reply = await makeUpdateRequest(rebase.request, signal);
  return judge(reply) === 'accepted' && (await rebase.complete(reply)) !== undefined;
}
