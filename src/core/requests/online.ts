/**
 * Whether the server can be worked with, as far as the client knows. Any trouble makes it look again:
 * one probe serves all who ask while it runs. Only a good answer says that it is back, since lists are
 * renewed then.
 */
import { CONST } from '../constants.ts';
import { Listeners } from '../listeners.ts';
import { isRecent } from '../recent.ts';
import { getPMO } from '../session/session.ts';
import { getBuildingUpdates, getReadReq, type RequestProps } from './builders.ts';
import { exchange } from './exchange.ts';
import { RequestFailure } from './failure.ts';
import { isAnswer, judge, type Verdict } from './verdict.ts';

let online = true;
let known = Date.now();
/** As the last probe has found. */
let outOfOrder = false;
const listeners = new Listeners<boolean>();

interface Probe {
  readonly url: string;
  readonly QTOK: string;
  readonly verdict: Promise<Verdict>;
}
let probe: Probe | undefined;

export function isOnline(): boolean {
  return online;
}

export function setOnline(o: boolean): void {
  known = Date.now();
  if (o === online) return;
  online = o;
  listeners.emit(o);
}

/** Told when the server was lost or found. */
export function onOnline(listener: (online: boolean) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}

let regain: (() => Promise<unknown>) | undefined;

/** Gets back to a server that is there and doesn't answer as it should, until the signal ends. */
export function setReconnect(way: () => Promise<unknown>, signal: AbortSignal): void {
  const ended = new Promise((resolve) => signal.addEventListener('abort', resolve));
  regain = () => Promise.race([way(), ended]);
  signal.addEventListener('abort', () => (regain = undefined));
}

/** What was learnt in the last five seconds counts, unless the answer must be fresh. */
export async function getIsOnline(fresh = false): Promise<boolean> {
  if (!probe && !fresh && isRecent(known, CONST.FIVE_SECONDS)) return online;
  const verdict = await probeServer();
  if (isAnswer(verdict) || verdict === 'no network' || !regain) return isAnswer(verdict);
  // It may only not know the session any more, as after a night.
  await regain();
  return online;
}

/** Whether the server answers nothing, says that it is out of order, or gives a page in place of an answer. */
export async function isServerDown(): Promise<boolean> {
  await probeServer();
  return outOfOrder;
}

/** For one work order that doesn't exist. */
export const probeRequest = (): RequestProps =>
  getReadReq({ qorBT: 'OB', json: 'T', QORSrch: 'none', subTT: 'WOList', sr: 1 });

/** Asks a plain question with the held session. */
export function probeServer(): Promise<Verdict> {
  const { QTOK } = getPMO();
  const request = probeRequest();
  // What an earlier session is answered says nothing of this one.
  if (probe?.QTOK === QTOK && probe.url === request.url) return probe.verdict;
  const begun: Probe = {
    url: request.url,
    QTOK,
    verdict: look(request, QTOK, () => probe === begun),
  };
  probe = begun;
  return begun.verdict;
}

async function look(
  request: RequestProps,
  QTOK: string,
  isLatest: () => boolean,
): Promise<Verdict> {
  let answer = await ask(request, QTOK);
  if (judge(answer) === 'trouble') {
    // It may only lack work orders: without buildings nobody can do anything.
    const other = await ask(getBuildingUpdates(), QTOK);
    if (isAnswer(judge(other))) answer = other;
  }
  const verdict = judge(answer);
  if (isLatest()) {
    probe = undefined;
    const isItsFault = typeof answer === 'string' || answer.status >= 500;
    outOfOrder = verdict === 'no network' || (verdict === 'trouble' && isItsFault);
    setOnline(isAnswer(verdict));
  }
  return verdict;
}

async function ask(request: RequestProps, QTOK: string): Promise<string | RequestFailure> {
  try {
    return await exchange({ ...request, timeout: CONST.TEN_SECONDS, QTOK });
  } catch (error) {
    return error instanceof RequestFailure ? error : new RequestFailure('offline');
  }
}
