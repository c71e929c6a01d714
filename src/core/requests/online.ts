/**
 * Whether the client is online, which means that the server works, not only the network. Any failed request
 * leads to a probe, which all callers share while it runs. Only a good reply sets the client online again,
 * since that makes all lists reload.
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
let checkedAt = Date.now();
/** Whether the last probe got no reply, a server error or an error page. */
let isDown = false;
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

export function setOnline(isNowOnline: boolean): void {
  checkedAt = Date.now();
  if (isNowOnline === online) return;
  online = isNowOnline;
  listeners.emit(online);
}

/** Called when the client goes online or offline. */
export function onOnline(listener: (online: boolean) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}

let reconnect: (() => Promise<unknown>) | undefined;

/** Until the signal aborts, `attempt` is called when the server replies, but not as it should. */
export function setReconnect(attempt: () => Promise<unknown>, signal: AbortSignal): void {
  const aborted = new Promise((resolve) => signal.addEventListener('abort', resolve));
  reconnect = () => Promise.race([attempt(), aborted]);
  signal.addEventListener('abort', () => (reconnect = undefined));
}

/** Probes the server, unless its state was checked within the last five seconds. `fresh` always probes. */
export async function getIsOnline(fresh = false): Promise<boolean> {
  if (!probe && !fresh && isRecent(checkedAt, CONST.FIVE_SECONDS)) return online;
  const verdict = await probeServer();
  if (isAnswer(verdict) || verdict === 'no network' || !reconnect) return isAnswer(verdict);
  // Perhaps only the session has expired, as it does overnight.
  await reconnect();
  return online;
}

/** Probes the server. True if it doesn't reply, or replies with a server error or an error page. */
export async function isServerDown(): Promise<boolean> {
  await probeServer();
  return isDown;
}

/** A cheap read: it asks for one work order, which doesn't exist. */
export const probeRequest = (): RequestProps =>
  getReadReq({ qorBT: 'OB', json: 'T', QORSrch: 'none', subTT: 'WOList', sr: 1 });

/** Sends a cheap read with the current session, and sets the client online or offline by its result. */
export function probeServer(): Promise<Verdict> {
  const { QTOK } = getPMO();
  const request = probeRequest();
  // A probe that runs with another session, or at another server, says nothing about this one.
  if (probe?.QTOK === QTOK && probe.url === request.url) return probe.verdict;
  const started: Probe = {
    url: request.url,
    QTOK,
    verdict: runProbe(request, QTOK, () => probe === started),
  };
  probe = started;
  return started.verdict;
}

async function runProbe(
  request: RequestProps,
  QTOK: string,
  isLatest: () => boolean,
): Promise<Verdict> {
  const answer = await ask(request, QTOK);
  const verdict = judge(answer);
  if (isLatest()) {
    probe = undefined;
    const isServerError = typeof answer === 'string' || answer.status >= 500;
    isDown = verdict === 'no network' || (verdict === 'trouble' && isServerError);
    setOnline(isAnswer(verdict));
  }
  return verdict;
}

/** How long the first question may go unanswered before the second is asked, too, in milliseconds. */
const SILENCE = CONST.THREE_SECONDS;

/**
 * Some servers fail at work orders alone, or leave them unanswered. All of them have buildings, so these are
 * asked for as well if the first answer isn't good, or late. Where there is no network, both give up together.
 */
async function ask(request: RequestProps, QTOK: string): Promise<string | RequestFailure> {
  const first = send(request, QTOK, CONST.TEN_SECONDS);
  const early = await Promise.race([first, new Promise<void>((end) => setTimeout(end, SILENCE))]);
  if (early !== undefined && !isDoubtful(early)) return early;
  const left = CONST.TEN_SECONDS - (early === undefined ? SILENCE : 0);
  const other = send(getBuildingUpdates(), QTOK, left);
  const good = [first, other].map(async (answer) =>
    isAnswer(judge(await answer)) ? answer : Promise.reject(new Error('no answer')),
  );
  return Promise.any(good).catch(async () => (judge(await first) === 'no network' ? other : first));
}

const isDoubtful = (answer: string | RequestFailure) =>
  ['trouble', 'no network'].includes(judge(answer));

async function send(
  request: RequestProps,
  QTOK: string,
  timeout: number,
): Promise<string | RequestFailure> {
  try {
    return await exchange({ ...request, timeout, QTOK });
  } catch (error) {
    return error instanceof RequestFailure ? error : new RequestFailure('offline');
  }
}
