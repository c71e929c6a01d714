/** Sends one call once, rebased if necessary, and returns the server's verdict. */
import { CONST } from '../../constants.ts';
import { logError } from '../../errors.ts';
import type { Parameters, RequestProps } from '../../requests/builders.ts';
import { RequestFailure } from '../../requests/failure.ts';
import { makeDirectRequest } from '../../requests/send.ts';
import { isErrorPage, judge, type Verdict } from '../../requests/verdict.ts';
import { isStorageFull } from '../../store/try-store.ts';
import { isCurrentSession, sessionLives } from '../access.ts';
import { emitAccepted, onQueue } from '../events.ts';
import { withRefusedBase } from '../refused.ts';
import type { Lane, QueuedCall, QueueView } from '../table.ts';
import { prepareRebase, type Conflict } from './rebase.ts';
import { checkGate, abortWhenHopeless } from './gate.ts';
import { readContent, timeOf, toRequest, type QueuedWrite } from '../write.ts';

export interface SendContext extends QueueView {
  readonly signal: AbortSignal;
  /** With the failure of each. */
  readonly skipped: Map<number, RequestFailure>;
}

/**
 * Why a call is never sent: this device has lost it, or its photo; it conflicts with what others have decided
 * since; or it does, and is dropped, since its author needn't know.
 */
export type Ending = 'lost' | 'conflict' | 'dropped';

export interface Answer {
  readonly verdict: Verdict | Ending;
  /** The server's words; for a conflict, what others have decided. */
  readonly reply: string;
  /** The reason if the call has to wait. */
  readonly failure: RequestFailure;
  /** Nothing was sent, since the record could not be read for the rebase. */
  readonly isNotSent?: true;
}

/** Seconds spent sending since a lane was last empty: a parameter of each call. */
const queueTime: Record<Lane, number> = { changes: 0, pictures: 0 };

export function resetQueueTime(lane: Lane): void {
  queueTime[lane] = 0;
}

/**
 * With `skipsRebase` the call is sent as it is, with the other values of the record as this phone has them.
 */
export async function attempt(
  context: SendContext,
  call: QueuedCall,
  skipsRebase = false,
): Promise<Answer> {
  try {
    return await send(context, call, skipsRebase);
  } catch (error) {
    // A full disk or a user who leaves stops all calls: that is no failed try of this one.
    const concernsAll =
      error instanceof RequestFailure || context.signal.aborted || isStorageFull(error);
    if (concernsAll) throw error;
    logError(error);
    const trouble: Answer = {
      verdict: 'trouble',
      reply: '',
      failure: new RequestFailure('refused', 0, { cause: error }),
    };
    return skipsRebase ? trouble : { ...trouble, isNotSent: true };
  }
}

async function send(context: SendContext, call: QueuedCall, skipsRebase: boolean): Promise<Answer> {
  const { lane } = context;
  const write = await withRefusedBase(context.owner, call);
  const content = write && (await readContent(write));
  if (!write || content === 'gone') {
    return { verdict: 'lost', reply: '', failure: new RequestFailure('missing') };
  }
  checkGate();
  const started = Date.now();
  const done = new AbortController();
  const signal = abortWhenHopeless(call.number, context.signal, done.signal);
  try {
    const rebased = skipsRebase ? write : await rebase(context, call, write, signal);
    if ('verdict' in rebased) return rebased;
    // Checked again, since no other user's session may send it. Nothing is awaited from here on.
    if (!isCurrentSession(context)) throw new RequestFailure('login');
    const request = toRequest(rebased, stampsOf(call, write, lane), content);
    const deleted = abortWhenDeleted(call, done.signal);
    const answer = asAccepted(write, await ask(request, signal, Infinity, deleted));
    // The server may answer a call with nothing, or with plain words; but so may a broken one, to everything.
    const isPlain = answer.failure.status === CONST.STATUS_OK && !isErrorPage(answer.reply);
    const isAccepted = answer.verdict === 'accepted' || (isPlain && (await sessionLives()));
    if (!isAccepted) return answer;
    // The changes of another user are not remembered for this one.
    if (isCurrentSession(context)) emitAccepted(rebased, write);
    queueTime[lane] = timeOf(write) ? queueTime[lane] + secondsSince(started) : 0;
    return { ...answer, verdict: 'accepted' };
  } finally {
    done.abort();
  }
}

/** The rest of a deleted photo would cost its author data for nothing. */
function abortWhenDeleted({ number }: QueuedCall, done: AbortSignal): AbortSignal {
  const deleted = new AbortController();
  onQueue((event) => {
    const isDeleted = event.type === 'deleted' && event.number === number;
    if (isDeleted) deleted.abort(new RequestFailure('timeout'));
  }, done);
  return deleted.signal;
}

/** What to send once the server's record is known; or the answer, if that shows that nothing is to be sent. */
async function rebase(
  context: SendContext,
  { write: made, ignoresConflicts }: QueuedCall,
  write: QueuedWrite,
  signal: AbortSignal,
): Promise<QueuedWrite | Answer> {
  const prepared = await prepareRebase(write, made, ignoresConflicts);
  if (!prepared) return write;
  const serverRecord = prepared.known ?? (await ask(prepared.request, signal));
  if (serverRecord.verdict !== 'accepted') return { ...serverRecord, isNotSent: true };
  // Another user may have come in while it was read.
  if (!isCurrentSession(context)) throw new RequestFailure('login');
  const result = await prepared.complete(serverRecord.reply);
  if ('isMissing' in result) return { ...answered('', 'rejected'), isNotSent: true };
  if ('conflict' in result) return inConflict(result.conflict);
  return result.write ?? answered('');
}

/** In the form of a refusal of the server, so that it is shown like one. */
const inConflict = (conflict: 'drop' | Conflict): Answer =>
  conflict === 'drop'
    ? answered('', 'dropped')
    : answered(JSON.stringify({ success: false, message: conflict.words }), 'conflict');

const answered = (reply: string, verdict: Answer['verdict'] = 'accepted'): Answer => ({
  verdict,
  reply,
  failure: new RequestFailure('refused', CONST.STATUS_OK),
});

async function ask(
  request: RequestProps,
  signal: AbortSignal,
  longestNo?: number,
  deleted = signal,
): Promise<Answer> {
  try {
    const reply = await makeDirectRequest(request, AbortSignal.any([signal, deleted]));
    return answered(reply, judge(reply, longestNo));
  } catch (error) {
    signal.throwIfAborted();
    if (!(error instanceof RequestFailure) || error.reason === 'login') throw error;
    return { verdict: judge(error), reply: '', failure: error };
  }
}

/** A log-out isn't retried: any answer will do. */
function asAccepted({ module_name }: QueuedWrite, answer: Answer): Answer {
  const isLogOutDone = module_name === 'logout' && answer.verdict !== 'no network';
  return isLogOutDone ? { ...answer, verdict: 'accepted' } : answer;
}

/** Seconds since the user's action, without those spent sending; 0 if unknown. */
export function getFTime(write: QueuedWrite, lane: Lane): number {
  const time = timeOf(write);
  return time ? Math.max(0, secondsSince(time) - queueTime[lane]) : 0;
}

/** The age of the change, and the number by which the server recognizes a repeated call. */
function stampsOf({ token }: QueuedCall, write: QueuedWrite, lane: Lane): Parameters {
  return {
    utoken: token,
    ...(timeOf(write) && { ftime: getFTime(write, lane) }),
    QueueTime: queueTime[lane],
  };
}

/** 0 if the phone's clock was set back since. */
function secondsSince(time: number): number {
  return Math.max(0, Math.trunc((Date.now() - time) / 1000));
}
