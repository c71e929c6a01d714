/**
 * Sends what waits, strictly in order: the first call goes out, and only once the server has
 * answered it does the next one follow. Whatever goes wrong, the call stays first and is sent again
 * with the same identity.
 */
import { CONST } from '../constants.ts';
import { modes } from '../modes.ts';
import type { WriteProps } from '../requests/builders.ts';
import { RequestFailure } from '../requests/failure.ts';
import { isPage, saysNo } from '../requests/reply.ts';
import { makeDirectRequest } from '../requests/send.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import { authorize, holds, setAccepted } from './access.ts';
import { exclusively } from './lock.ts';
import { tellQueue } from './news.ts';
import { first, isWaiting, remove, type Waiting } from './table.ts';

const TURN = 2 * CONST.SECOND;

let running: Promise<void> | undefined;
let asked = false;

/** The call that the server has just answered with a no. The next answer counts. */
let denied: number | undefined;
/** Whole seconds spent sending since the queue was last found empty; the server is told. */
let queueTime = 0;
let lastReply = '';
let lastTrouble = '';

/** The reply to the call sent last, and what is wrong with the first one that waits. */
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
    // By the time of the next attempt the session may be dead again.
    denied = undefined;
    if (!(error instanceof RequestFailure)) throw error;
    const isItsOwn = ['refused', 'unreadable', 'missing'].includes(error.reason);
    lastTrouble = isItsOwn ? error.message : '';
    tellQueue({ type: 'stopped', reason: error.reason });
  }
}

/** Sends under one lock for a moment, then lets other windows have their turn. Answers whether calls are left. */
async function sendSome(): Promise<boolean> {
  checkWay();
  const owner = await authorize();
  return exclusively(async (lost) => {
    const end = Date.now() + TURN;
    let next = await first(owner);
    while (next && Date.now() < end) {
      checkWay();
      if (!holds({ owner })) throw new RequestFailure('login');
      const started = Date.now();
      const reply = await makeDirectRequest(stamp(next), lost);
      const isFirstNo = saysNo(reply) && denied !== next.number;
      denied = isFirstNo ? next.number : undefined;
      if (isFirstNo) {
        // The session may be dead: the write goes out once more, after a new login.
        setAccepted(false);
        return true;
      }
      // After a login it says nothing about the write.
      if (isPage(reply)) throw new RequestFailure('unreadable');
      lastReply = reply;
      queueTime = next.write.tzOriginal ? queueTime + secondsSince(started) : 0;
      next = await settle(owner, next);
    }
    return next !== undefined;
  });
}

/** Whether the user lets anything out at all. */
function checkWay(): void {
  if (modes.emulatedOffline) throw new RequestFailure('offline');
  if (modes.stopSync && getPMO().syncMode === 'ON-DEMAND') throw new RequestFailure('held');
}

/** Removes the call that the server has, and answers the next one. */
async function settle(owner: string, sent: Waiting): Promise<Waiting | undefined> {
  const { removed, next } = await remove(owner, sent);
  if (removed) tellQueue({ type: 'sent' });
  if (removed && !next) tellQueue({ type: 'drained' });
  return next;
}

/** Seconds since the user acted, less those that the queue has spent sending; 0 when that is not known. */
export function getFTime({ tzOriginal }: WriteProps): number {
  const elapsed = tzOriginal ? secondsSince(tzOriginal) : 0;
  return elapsed && elapsed - queueTime;
}

/** Tells the server how old the change is, and the number by which it knows the call again. */
function stamp({ number, write }: Waiting): WriteProps {
  const url = write.url.replace(/(?<=[?&]utoken=)\d+/, String(number));
  const ftime = write.tzOriginal ? `&ftime=${getFTime(write)}` : '';
  return { ...write, url: `${url}${ftime}&QueueTime=${queueTime}` };
}

function secondsSince(time: number): number {
  return Math.trunc((Date.now() - time) / 1000);
}
