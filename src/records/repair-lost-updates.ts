/**
 * Repairs lost updates. Some changes send more values than the user has changed, so two phones that leave a
 * basement together can overwrite each other. Some seconds after the last such change its record is read
 * once. If a value is back at its base, the user's value is sent again, once. Any other value stays, since
 * somebody has changed it on purpose. Once this phone goes offline, nothing is repaired: others may know
 * better by then.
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

/** By then another phone has sent the change that it was rebasing when ours arrived. */
const SHORTEST_DELAY = CONST.TEN_SECONDS;
/**
 * Random, since several phones that repair at the same moment would overwrite each other again. The random
 * part is short, so that a colleague who has undone a change on purpose checks after its author, and has the
 * last word.
 */
const randomDelay = () => SHORTEST_DELAY + Math.random() * CONST.FIVE_SECONDS;

/** Runs until the signal ends. Checks at the start, too: the client may have been closed before it could. */
export function repairLostUpdates(signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function checkSoon(): void {
    clearTimeout(timer);
    if (!signal.aborted) timer = setTimeout(() => void quietly(repair(signal)), randomDelay());
  }
  onQueue(({ type }) => {
    if (type === 'sent') checkSoon();
  }, signal);
  onOnline((online) => {
    if (!online) void quietly(forgetAll());
  }, signal);
  signal.addEventListener('abort', () => clearTimeout(timer));
  checkSoon();
}

async function forgetAll(): Promise<void> {
  await commit((await acceptedChanges()).map(forgetAccepted));
}

async function repair(signal: AbortSignal): Promise<void> {
  const lost: AcceptedChange[] = [];
  async function check(change: AcceptedChange): Promise<void> {
    // The record has newer changes: after they are sent, it is checked again.
    if ((await unsentRecords()).has(change.write.recordKey!)) return;
    if (await isUpdateLost(change.write, signal)) lost.push(change);
    else await commit([forgetAccepted(change)]);
  }
  // In parallel, since accepted changes are remembered only for a short time.
  await pMap(await acceptedChanges(), (change) => quietly(check(change)), CONST.ASYNC_LIMIT);
  if (lost.length === 0) return;

  const isQueueEmpty = !(await hasCallsInstant(true));
  const unsent = await unsentRecords();
  // The answers may have taken long: some changes may be forgotten or replaced by now.
  const remembered = await acceptedChanges();
  const due = lost.filter(
    ({ write, at }) => remembered.some((one) => one.at === at) && !unsent.has(write.recordKey!),
  );
  if (due.length === 0 || signal.aborted) return;
  // Another window may send the same repair: the second one is rebased and then has nothing to change.
  const writes = due.map(({ write }) => write);
  await makeCall(writes, due.map(forgetAccepted));
  // In ON-DEMAND mode the user has already let this change be sent. If other changes wait, they decide again.
  if (isQueueEmpty) await openNetwork(hasCalls);
}

async function isUpdateLost(write: QueuedWrite, signal: AbortSignal): Promise<boolean> {
  const rebase = await prepareRebase(write);
  if (!rebase) return false;
  const reply = await makeUpdateRequest(rebase.request, signal);
  return judge(reply) === 'accepted' && (await rebase.complete(reply)) !== undefined;
}
