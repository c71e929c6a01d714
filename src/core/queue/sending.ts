/**
 * Sends what waits, strictly in order: the first call goes out, and only once the server has taken
 * it does the next one follow. Whatever goes wrong, the call stays first and is sent again under the
 * same number.
 *
 * A no may come from a dead session, a busy server or a page in its place. So server and session are
 * checked after it, and the call goes out again. Only a server that is in order and still says no is
 * believed; then the call is set aside, and the rest goes on.
 */
import { StorageFailure } from '../../device/services.ts';
import { CONST } from '../constants.ts';
import { modes } from '../modes.ts';
import type { Parameters } from '../requests/builders.ts';
import { RequestFailure } from '../requests/failure.ts';
import { isTaken } from '../requests/reply.ts';
import { makeDirectRequest } from '../requests/send.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import { authorize, holds, sessionLives, setAccepted } from './access.ts';
import { exclusively } from './lock.ts';
import { tellQueue } from './news.ts';
import { setAside } from './refused.ts';
import { countNo, first, isWaiting, remove, type Kept } from './table.ts';
import { photoOf, readContent, timeOf, toRequest, type QueuedWrite } from './write.ts';

const TURN = 2 * CONST.SECOND;

/** A write is refused for good by so many noes, the last one so long after the first. */
const NOES = 3;
const AT_LEAST = CONST.HALF_MINUTE;

let running: Promise<void> | undefined;
let asked = false;

/** Whole seconds spent sending since the queue was last found empty; the server is told. */
let queueTime = 0;
let lastReply = '';
let lastTrouble = '';

/** The server's last reply to the first call that waits, and what is wrong with it. */
export function getLastAnswers(): { reply: string; trouble: string } {
  return { reply: lastReply, trouble: lastTrouble };
}

/** Sends until nothing waits or something stands in the way; done then. */
export function drain(): Promise<void> {
  asked = true;
  running ??= run();
  return running;
}

async function run(): Promise<void> {
  try {
    while (asked) {
      asked = false;
      await sendAll();
    }
  } finally {
    running = undefined;
  }
}

async function sendAll(): Promise<void> {
  try {
    // Asked first, so that an empty queue waits for no login and no other window.
    if (await isWaiting(ownerOf(getPMO()), true)) {
      while (await sendSome());
    }
    queueTime = 0;
    lastTrouble = '';
  } catch (error) {
    // Setting aside takes room: without any, the refused call stays first.
    const isFull = error instanceof StorageFailure && error.reason === 'full';
    const failure = isFull ? new RequestFailure('refused', CONST.STATUS_OK) : error;
    if (!(failure instanceof RequestFailure)) throw failure;
    const { reason, status, message } = failure;
    const isItsOwn = ['refused', 'unreadable'].includes(reason);
    lastTrouble = isItsOwn ? message : '';
    tellQueue({ type: 'stopped', reason, status });
  }
}

/** Sends under one lock for a moment, then lets other windows have their turn. Answers whether calls are left. */
async function sendSome(): Promise<boolean> {
  checkWay();
  const { owner, signal } = await authorize();
  return exclusively(async (lost) => {
    const end = Date.now() + TURN;
    let next = await first(owner);
    while (next && Date.now() < end) {
      next = await send(owner, next, AbortSignal.any([signal, lost]));
    }
    return next !== undefined;
  });
}

/** Whether the user lets anything out at all. */
function checkWay(): void {
  if (modes.emulatedOffline) throw new RequestFailure('offline');
  if (modes.stopSync && getPMO().syncMode === 'ON-DEMAND') throw new RequestFailure('held');
}

/** Sends a call and answers the one that is the first now. */
async function send(owner: string, call: Kept, signal: AbortSignal): Promise<Kept | undefined> {
  const { number, write } = call;
  const content = write && (await readContent(write));
  // What the device can't read any more would hold up the rest for good.
  if (!write || content === 'gone') return refuse(owner, call, '');
  checkWay();
  if (!holds({ owner })) throw new RequestFailure('login');
  const started = Date.now();
  const request = toRequest(write, stampsOf(number, write), content);
  lastReply = await makeDirectRequest(request, signal);
  // After a log-out there is nobody left to ask again.
  if (!isTaken(lastReply) && write.module_name !== 'logout') {
    return weigh(owner, call, lastReply);
  }
  lastReply = '';
  queueTime = timeOf(write) ? queueTime + secondsSince(started) : 0;
  const { removed, next, isOwing } = await remove(owner, number);
  if (removed) tellQueue({ type: 'sent', about: write.about, photo: photoOf(write) });
  if (removed && !isOwing) tellQueue({ type: 'drained' });
  return next;
}

/** After a no: the call stays first until it is clear that the server means this write and no other. */
async function weigh(owner: string, call: Kept, reply: string): Promise<Kept | undefined> {
  if (!(await sessionLives())) {
    setAccepted(false);
    await authorize();
  }
  const noes = await countNo(call.number);
  if (!noes) return first(owner);
  if (noes.count >= NOES && Date.now() - noes.since >= AT_LEAST) return refuse(owner, call, reply);
  // Only the session may have been dead; after that the server gets time.
  if (noes.count > 1) throw new RequestFailure('refused', CONST.STATUS_OK);
  return call;
}

async function refuse(owner: string, call: Kept, reply: string): Promise<Kept | undefined> {
  await setAside(call.number, reply);
  tellQueue({ type: 'refused', about: call.write?.about, photo: photoOf(call.write) });
  if (!(await isWaiting(owner, false))) tellQueue({ type: 'drained' });
  return first(owner);
}

/** Seconds since the user acted, less those that the queue has spent sending; 0 when that is not known. */
export function getFTime(write: QueuedWrite): number {
  const time = timeOf(write);
  const elapsed = time ? secondsSince(time) : 0;
  return elapsed && elapsed - queueTime;
}

/** Tells the server how old the change is, and the number by which it knows the call again. */
function stampsOf(number: number, write: QueuedWrite): Parameters {
  return {
    utoken: number,
    ...(timeOf(write) && { ftime: getFTime(write) }),
    QueueTime: queueTime,
  };
}

function secondsSince(time: number): number {
  return Math.trunc((Date.now() - time) / 1000);
}
