/**
 * Repairs lost updates. Some changes send more values than the user has changed, so two phones that leave a
 * basement together can overwrite each other. Some seconds after each such change its record is read once. If
 * a value is back at its base, the user's value is sent again, once. Any other value stays, since somebody
 * has changed it on purpose. Nothing is repaired once this phone has gone offline or slept: others may know
 * better by then.
 */
import { CONST } from '../core/constants.ts';
import { onAccepted, type AcceptedChange } from '../core/queue/events.ts';
import { hasCalls, hasCallsInstant, makeCall, unsentRecords } from '../core/queue/queue.ts';
import { difference, withValues } from '../core/queue/sending/merge.ts';
import { prepareRepair } from '../core/queue/sending/rebase.ts';
import { closesRecord, isSameRecord } from '../core/queue/touched-parts.ts';
import type { QueuedWrite } from '../core/queue/write.ts';
import { makeUpdateRequest } from '../core/reads/reads.ts';
import { isRecent } from '../core/recent.ts';
import { onOnline } from '../core/requests/online.ts';
import { judge } from '../core/requests/verdict.ts';
import { quietly } from '../sync/engine/failure.ts';
import { openNetwork } from '../sync/on-demand/mode.ts';

/** By then another phone has sent the change that it was rebasing when ours arrived. */
const SHORTEST_DELAY = CONST.TEN_SECONDS;

/** Runs until the signal ends. */
export function repairLostUpdates(signal: AbortSignal): void {
  // Random, since phones that repair at the same moment would overwrite each other again. Short, so that a
  // colleague who has undone a change on purpose looks after its author, and has the last word.
  const delay = SHORTEST_DELAY + Math.random() * CONST.FIVE_SECONDS;
  let accepted: readonly AcceptedChange[] = [];

  async function look(change: AcceptedChange): Promise<void> {
    const wasOffline = !accepted.includes(change);
    const hasSlept = !isRecent(change.at, delay + CONST.FIVE_SECONDS);
    // All wait for the same time, so those before this one were looked at.
    const later = accepted.slice(accepted.indexOf(change) + 1);
    accepted = later;
    const { base, target, recordKey = '' } = change.sent;
    if (change.isElsewhere || wasOffline || hasSlept || !base || !target || signal.aborted) return;
    const isAboutSame = ({ sent }: AcceptedChange) => isSameRecord(sent, change.sent);
    const newer = later.filter(isAboutSame);
    if (newer.some(({ sent }) => closesRecord(sent))) return;
    // Values that the user has changed again count as unchanged here.
    const write = { ...change.sent, target: withValues(target, base, newer.flatMap(changedBy)) };
    const repair = await findLost(write, signal);
    // What the user has changed while it was read is newer.
    const isChanged =
      (await unsentRecords()).has(recordKey) ||
      accepted.some((one) => !later.includes(one) && isAboutSame(one));
    if (!repair || isChanged || signal.aborted) return;
    const isQueueEmpty = !(await hasCallsInstant(true));
    await makeCall(repair);
    // In ON-DEMAND mode the user has already let this change be sent. If others wait, they decide again.
    if (isQueueEmpty) await openNetwork(hasCalls);
  }

  onAccepted((change) => {
    accepted = [...accepted, change];
    setTimeout(() => void quietly(look(change)), delay);
  }, signal);
  onOnline((online) => {
    if (!online) accepted = [];
  }, signal);
}

/** The values that the user has changed. If the server had one already, only the call as it was made shows it. */
const changedBy = ({ sent, made }: AcceptedChange) =>
  [sent, made].flatMap(({ base, target, parameters }) =>
    base ? difference(target ?? { ...base, ...parameters }, base) : [],
  );

async function findLost(write: QueuedWrite, signal: AbortSignal): Promise<QueuedWrite | undefined> {
  const prepared = await prepareRepair(write);
  if (!prepared) return undefined;
  const reply = await makeUpdateRequest(prepared.request, signal);
  return judge(reply) === 'accepted' ? prepared.repair(reply) : undefined;
}
