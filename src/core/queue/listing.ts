/** What the queue screens show of the calls that wait, and of those that came to nothing. */
import { getPMO, ownerOf } from '../session/session.ts';
import { withDependents } from './dependents.ts';
import {
  allRefused,
  markRefusedSeen,
  refusedDependencies,
  unseenRefused,
  type Refused,
} from './refused.ts';
import { getFTime } from './sending/attempt.ts';
import { getLastReply } from './sending/delivery.ts';
import { getLastTrouble } from './sending/drain.ts';
import { queuedCalls, inSendOrder, type QueuedCall } from './table.ts';
import { requestUrl, createdPlaceholder, type QueuedWrite } from './write.ts';

/** What the queue screens show of a call. */
export interface QueueCallInfo {
  readonly reqId: string;
  /** Seconds since the user acted, 0 when that is not known. */
  readonly fTime: number;
  readonly reqStatus: string;
  readonly subTT: string;
  readonly fsbmt: string;
  readonly url: string;
  /** What the server said to it. */
  readonly serverResponse?: string;
  /** The record that it is about, in the user's words. */
  readonly subject: string;
  /** The placeholder of the record that it creates. */
  readonly creates?: string;
  /** The `reqId` of what it hangs on, such as a new record or what an end was checked for: both are sent again or deleted together. */
  readonly dependsOnReqId?: string;
  /** Undefined when the device can't read it any more. */
  readonly call: QueuedWrite | undefined;
}

export interface RefusedCallInfo extends QueueCallInfo {
  /** The HTTP status that came in the place of a reply, 0 for no answer at all. */
  readonly status?: number;
  /** It can't be sent any more: the device has lost it, or its photo. */
  readonly isLost: boolean;
  /** The server has taken newer ones since that tell all of this, or some: it would take them back. */
  readonly isOutdated: boolean;
  readonly isPartlyOutdated: boolean;
}

/** One that the device can still read. */
export interface RefusedChange extends RefusedCallInfo {
  readonly call: QueuedWrite;
}

/** The user's waiting calls, the first to be sent first and photos that take long last, with all that they have entered: mask what leaves the phone. */
export async function getCalls(): Promise<QueueCallInfo[]> {
  const waiting = await queuedCalls(ownerOf(getPMO()));
  const follows = dependencyIn(waiting);
  return inSendOrder(waiting).map((call, index) => ({
    ...describe(call, (index === 0 && getLastTrouble()) || 'Pending', getLastReply(call.number)),
    ...follows(call),
  }));
}

/** The first message to tenants whose photo takes long, followed by those that wait behind it. */
export async function getHeldUpMessages(): Promise<QueueCallInfo[]> {
  const waiting = await queuedCalls(ownerOf(getPMO()));
  const messages = waiting.filter(({ keepsOrder }) => keepsOrder);
  const late = messages.findIndex(({ isLate }) => isLate);
  return late < 0 ? [] : messages.slice(late).map((call) => describe(call, 'Pending'));
}

/** The user's calls that came to nothing: the server has refused them for good, or they are lost. */
export async function getRefusedCalls(): Promise<RefusedCallInfo[]> {
  return describeAll(await allRefused(ownerOf(getPMO())));
}

/** Those of them that the user has not heard of. */
export async function getUnseenRefusals(): Promise<RefusedCallInfo[]> {
  return describeAll(await unseenRefused(ownerOf(getPMO())));
}

/** Those that the end among these writes was checked for, and would go without. */
export async function getRefusedDependencies(
  writes: readonly QueuedWrite[],
): Promise<RefusedCallInfo[]> {
  return describeAll(await refusedDependencies(ownerOf(getPMO()), writes));
}

/** The user has heard of these. */
export async function markRefusalsSeen(calls: readonly RefusedCallInfo[]): Promise<void> {
  await markRefusedSeen(calls.map(({ reqId }) => Number(reqId)));
}

function describeAll(refused: readonly Refused[]): RefusedCallInfo[] {
  const follows = dependencyIn(refused);
  return refused.map((call) => ({
    ...describe(call, 'Refused', call.reply),
    ...follows(call),
    ...(call.status !== undefined && { status: call.status }),
    isLost: call.isLost ?? false,
    isOutdated: call.isOutdated,
    isPartlyOutdated: call.isPartlyOutdated,
  }));
}

/** Says of each of these calls on which other one it hangs. */
function dependencyIn(calls: readonly QueuedCall[]) {
  const leaders = new Map<number, number>();
  const awaited = new Set(calls.flatMap(({ dependencies }) => dependencies));
  for (const call of calls) {
    const mayLead = createdPlaceholder(call.outline) || awaited.has(call.number);
    if (!mayLead || leaders.has(call.number)) continue;
    const [, ...followers] = withDependents(calls, call);
    for (const { number } of followers) leaders.set(number, call.number);
  }
  return ({ number }: QueuedCall): Pick<QueueCallInfo, 'dependsOnReqId'> => {
    const leader = leaders.get(number);
    return leader === undefined ? {} : { dependsOnReqId: String(leader) };
  };
}

function describe(
  { number, write: call, outline: { creates }, subject }: QueuedCall,
  reqStatus: string,
  reply = '',
): QueueCallInfo {
  return {
    reqId: String(number),
    fTime: call ? getFTime(call) : 0,
    reqStatus,
    subTT: String(call?.parameters['subTT'] ?? ''),
    fsbmt: String(call?.parameters['fsbmt'] ?? ''),
    url: call ? requestUrl(call, { utoken: number }) : '',
    ...(reply && { serverResponse: reply }),
    subject,
    ...(creates && { creates }),
    call,
  };
}
