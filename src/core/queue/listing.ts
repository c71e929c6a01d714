/** Waiting and refused calls, as the queue's screens show them. */
import { getPMO, ownerOf } from '../session/session.ts';
import { withDependents } from './dependents.ts';
import {
  allRefused,
  markRefusedSeen,
  refusedDependencies,
  sentAgain,
  unseenRefused,
  type Refused,
} from './refused.ts';
import { getFTime } from './sending/attempt.ts';
import { getLastFailure } from './sending/delivery.ts';
import { onlyCalls } from './sending/gate.ts';
import { queuedCalls, type Lane, type QueuedCall } from './table.ts';
import { closesRecord } from './touched-parts.ts';
import { requestUrl, createdPlaceholder, sendsPicture, type QueuedWrite } from './write.ts';

export interface QueueCallInfo {
  readonly reqId: string;
  /** Seconds since the user's action; 0 if unknown. */
  readonly fTime: number;
  readonly reqStatus: string;
  readonly subTT: string;
  readonly fsbmt: string;
  readonly url: string;
  /** The server's last reply. */
  readonly serverResponse?: string;
  /** The record that it is about, in the user's words. */
  readonly subject: string;
  /** The placeholder id of the record that it creates. */
  readonly creates?: string;
  /** The `reqId` of the call that this one depends on: they are sent again or deleted together. */
  readonly dependsOnReqId?: string;
  /** Undefined if this device has lost it. */
  readonly write: QueuedWrite | undefined;
}

export interface RefusedCallInfo extends QueueCallInfo {
  /** The HTTP status if there was no reply; 0 for no answer at all. */
  readonly status?: number;
  /** This device has lost the call or its photo, so it can't be sent again. */
  readonly isLost: boolean;
  /** It was not sent, since others have decided otherwise. */
  readonly isConflict: boolean;
  /** The server has accepted newer changes of all its parts, or of some: sending it again would undo them. */
  readonly isSuperseded: boolean;
  readonly isPartlySuperseded: boolean;
  /** A message to tenants who have got a later one since. */
  readonly isOvertaken: boolean;
  /** Its author has sent it again, and it waits. */
  readonly isWaiting: boolean;
}

/** A refused call that this device can still read. */
export interface RefusedChange extends RefusedCallInfo {
  readonly write: QueuedWrite;
}

/**
 * The user's waiting calls: changes first, then pictures. They hold all that was entered: mask them before they leave
 * the phone.
 */
export async function getCalls(): Promise<QueueCallInfo[]> {
  const waiting = await queuedCalls(ownerOf(getPMO()));
  const dependencyOf = dependencyIn(waiting);
  const inLane = (lane: Lane) => waiting.filter((call) => call.lane === lane);
  return [...inLane('changes'), ...inLane('pictures')].map((call) => {
    const { status = '', reply } = getLastFailure(call) ?? {};
    return { ...describe(call, status || 'Pending', reply), ...dependencyOf(call) };
  });
}

/** The user's waiting calls, without those that wait for the next refresh on demand. */
async function callsToSend(): Promise<readonly QueuedCall[]> {
  const only = onlyCalls();
  const waiting = await queuedCalls(ownerOf(getPMO()));
  return only ? waiting.filter(({ number }) => only.has(number)) : waiting;
}

/** The first message to tenants with a photo, followed by those that wait behind it. */
export async function getHeldUpMessages(): Promise<QueueCallInfo[]> {
  const waiting = await callsToSend();
  const messages = waiting.filter(({ keepsOrder }) => keepsOrder);
  const first = messages.findIndex(({ write }) => sendsPicture(write));
  return first < 0 ? [] : messages.slice(first).map((call) => describe(call, 'Pending'));
}

export interface HeldUpCall extends QueueCallInfo {
  /** The photos and signatures that a closing waits for; a picture that none needs waits for itself. */
  readonly pictures: readonly QueueCallInfo[];
}

/** The closings that wait for pictures, and the pictures that no closing needs. */
export async function getHeldUpByPictures(): Promise<HeldUpCall[]> {
  const waiting = await callsToSend();
  const pictures = waiting.filter(({ write }) => sendsPicture(write));
  const closings = waiting.filter(({ write }) => closesRecord(write));
  const needed = new Set(closings.flatMap(({ dependencies }) => dependencies));
  const others = pictures.filter(({ number }) => !needed.has(number));
  return [...closings, ...others].flatMap((call) => {
    const awaited = pictures.filter(
      (one) => one === call || call.dependencies.includes(one.number),
    );
    if (awaited.length === 0) return [];
    return {
      ...describe(call, 'Pending'),
      pictures: awaited.map((picture) => describe(picture, 'Pending')),
    };
  });
}

/**
 * The user's calls that the server has refused for good, or that this device has lost. With `includeSentAgain`,
 * also those that their author has sent again, while they wait.
 */
export async function getRefusedCalls(includeSentAgain = false): Promise<RefusedCallInfo[]> {
  const owner = ownerOf(getPMO());
  const again = includeSentAgain ? await sentAgain(owner) : [];
  const calls = [...(await allRefused(owner)), ...again];
  return describeAll(calls.toSorted((one, other) => one.number - other.number));
}

/** Those that the user hasn't seen. */
export async function getUnseenRefusals(): Promise<RefusedCallInfo[]> {
  return describeAll(await unseenRefused(ownerOf(getPMO())));
}

/** The refused calls that a closing among these writes depends on. */
export async function getRefusedDependencies(
  writes: readonly QueuedWrite[],
): Promise<RefusedCallInfo[]> {
  return describeAll(await refusedDependencies(ownerOf(getPMO()), writes));
}

/** Call this once the user has read of them. */
export async function markRefusalsSeen(calls: readonly RefusedCallInfo[]): Promise<void> {
  await markRefusedSeen(calls.map(({ reqId }) => Number(reqId)));
}

function describeAll(refused: readonly Refused[]): RefusedCallInfo[] {
  const dependencyOf = dependencyIn(refused);
  return refused.map((call) => ({
    ...describe(call, call.isWaiting ? 'Pending' : 'Refused', call.reply),
    ...dependencyOf(call),
    ...(call.status !== undefined && { status: call.status }),
    isLost: call.isLost ?? false,
    isConflict: call.isConflict ?? false,
    isSuperseded: call.isSuperseded,
    isPartlySuperseded: call.isPartlySuperseded,
    isOvertaken: call.isOvertaken ?? false,
    isWaiting: call.isWaiting ?? false,
  }));
}

/** Returns a function that finds the call on which another one depends. */
function dependencyIn(calls: readonly QueuedCall[]) {
  /** By the number of each dependent call: the one that it depends on. */
  const neededBy = new Map<number, number>();
  const awaited = new Set(calls.flatMap(({ dependencies }) => dependencies));
  for (const call of calls) {
    const mayBeNeeded = createdPlaceholder(call.outline) || awaited.has(call.number);
    if (!mayBeNeeded || neededBy.has(call.number)) continue;
    const [, ...dependents] = withDependents(calls, call);
    for (const { number } of dependents) neededBy.set(number, call.number);
  }
  return ({ number }: QueuedCall): Pick<QueueCallInfo, 'dependsOnReqId'> => {
    const needed = neededBy.get(number);
    return needed === undefined ? {} : { dependsOnReqId: String(needed) };
  };
}

function describe(
  { number, token, write, outline: { creates }, subject, lane }: QueuedCall,
  reqStatus: string,
  reply = '',
): QueueCallInfo {
  return {
    reqId: String(number),
    fTime: write ? getFTime(write, lane) : 0,
    reqStatus,
    subTT: String(write?.parameters['subTT'] ?? ''),
    fsbmt: String(write?.parameters['fsbmt'] ?? ''),
    url: write ? requestUrl(write, { utoken: token }) : '',
    ...(reply && { serverResponse: reply }),
    subject,
    ...(creates && { creates }),
    write,
  };
}
