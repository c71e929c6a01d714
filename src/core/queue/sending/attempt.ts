/** Sends one call once, and answers what came of it. */
import { CONST } from '../../constants.ts';
import { logError } from '../../errors.ts';
import type { Parameters, RequestProps } from '../../requests/builders.ts';
import { RequestFailure } from '../../requests/failure.ts';
import { makeDirectRequest } from '../../requests/send.ts';
import { judge, type Verdict } from '../../requests/verdict.ts';
import { isStorageFull } from '../../store/try-store.ts';
import { isCurrentSession, sessionLives } from '../access.ts';
import { withRefusedBase } from '../refused.ts';
import type { QueuedCall, QueueView } from '../table.ts';
import { prepareRebase } from './rebase.ts';
import { rememberAccepted } from './accepted-changes.ts';
import { checkGate, abortWhenHopeless } from './gate.ts';
import { watchPhoto } from './photo.ts';
import { photoOf, readContent, timeOf, toRequest, type QueuedWrite } from '../write.ts';

/** For whom it is sent, and until when. */
export interface SendContext extends QueueView {
  readonly signal: AbortSignal;
  /** With the reasons. */
  readonly skipped: Map<number, RequestFailure>;
}

export interface Answer {
  /** `lost` when the device can't read it any more, or no longer has its photo: nothing was sent. */
  readonly verdict: Verdict | 'lost';
  readonly reply: string;
  /** Why it has to wait, if it has to. */
  readonly failure: RequestFailure;
  /** Nothing was sent: the server has not said what it has of the record, or that could not be made use of. */
  readonly isNotSent?: true;
}

/** Whole seconds spent sending since the queue was last found empty; the server is told. */
let queueTime = 0;

export function resetQueueTime(): void {
  queueTime = 0;
}

/** A call that tells all of a record waits for what the server has of it, unless it goes out as the phone knows it. */
export async function attempt(
  context: SendContext,
  call: QueuedCall,
  isAsKnown = false,
): Promise<Answer> {
  try {
    return await send(context, call, isAsKnown);
  } catch (error) {
    // What keeps all calls waiting, such as a full disk or a user who leaves, counts against none.
    const concernsAll =
      error instanceof RequestFailure || context.signal.aborted || isStorageFull(error);
    if (concernsAll) throw error;
    logError(error);
    const trouble: Answer = {
      verdict: 'trouble',
      reply: '',
      failure: new RequestFailure('refused', 0, { cause: error }),
    };
    return isAsKnown ? trouble : { ...trouble, isNotSent: true };
  }
}

async function send(context: SendContext, call: QueuedCall, isAsKnown: boolean): Promise<Answer> {
  const { number } = call;
  const write = await withRefusedBase(context.owner, call);
  const content = write && (await readContent(write));
  if (!write || content === 'gone') {
    return { verdict: 'lost', reply: '', failure: new RequestFailure('missing') };
  }
  checkGate();
  const started = Date.now();
  const hopeless = abortWhenHopeless(context.signal);
  const photo = photoOf(write) ? watchPhoto(context, call) : undefined;
  try {
    const rebase = isAsKnown ? undefined : await prepareRebase(write);
    const serverRecord = rebase && (rebase.known ?? (await ask(rebase.request, hopeless.signal)));
    if (serverRecord && serverRecord.verdict !== 'accepted')
      return { ...serverRecord, isNotSent: true };
    // What follows from it is nobody else's.
    if (!isCurrentSession(context)) throw new RequestFailure('login');
    const rebased = rebase && serverRecord ? await rebase.complete(serverRecord.reply) : write;
    if (!rebased || (rebased.reapply && isAsKnown)) return answered('');
    // Nothing may be awaited from here on until it is out: another user may come in.
    if (!isCurrentSession(context)) throw new RequestFailure('login');
    const request = { ...toRequest(rebased, stampsOf(number, write), content), ...photo?.props };
    const answer = asAccepted(write, await ask(request, hopeless.signal, Infinity, photo?.signal));
    // Some writes are answered with nothing at all. So is everything by a server that is out of order.
    const isEmpty = answer.failure.status === CONST.STATUS_OK && answer.reply.trim() === '';
    const isTaken = answer.verdict === 'accepted' || (isEmpty && (await sessionLives()));
    if (!isTaken) return answer;
    // Whoever may have come in meanwhile hasn't told it.
    if (isCurrentSession(context)) await rememberAccepted(rebased, write).catch(logError);
    queueTime = timeOf(write) ? queueTime + secondsSince(started) : 0;
    return { ...answer, verdict: 'accepted' };
  } finally {
    hopeless.end();
    photo?.end();
  }
}

const answered = (reply: string, verdict: Verdict = 'accepted'): Answer => ({
  verdict,
  reply,
  failure: new RequestFailure('refused', CONST.STATUS_OK),
});

async function ask(
  request: RequestProps,
  signal: AbortSignal,
  longestNo?: number,
  hopeless = signal,
): Promise<Answer> {
  try {
    const reply = await makeDirectRequest(request, AbortSignal.any([signal, hopeless]));
    return answered(reply, judge(reply, longestNo));
  } catch (error) {
    signal.throwIfAborted();
    if (!(error instanceof RequestFailure) || error.reason === 'login') throw error;
    return { verdict: judge(error), reply: '', failure: error };
  }
}

/** After a log-out there is nobody left to ask again: any answer will do. */
function asAccepted({ module_name }: QueuedWrite, answer: Answer): Answer {
  const isOver = module_name === 'logout' && answer.verdict !== 'no network';
  return isOver ? { ...answer, verdict: 'accepted' } : answer;
}

/** Seconds since the user acted, less those that the queue has spent sending; 0 when that is not known. */
export function getFTime(write: QueuedWrite): number {
  const time = timeOf(write);
  return time ? Math.max(0, secondsSince(time) - queueTime) : 0;
}

/** Tells the server how old the change is, and the number by which it knows the call again. */
function stampsOf(number: number, write: QueuedWrite): Parameters {
  return {
    utoken: number,
    ...(timeOf(write) && { ftime: getFTime(write) }),
    QueueTime: queueTime,
  };
}

/** None where the phone's time was set back since. */
function secondsSince(time: number): number {
  return Math.max(0, Math.trunc((Date.now() - time) / 1000));
}
