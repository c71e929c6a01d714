/**
 * Sends all requests to the server, those of the queue included. A request returns the text of the reply, or
 * throws a failure that says why there is none.
 */
import { CONST } from '../constants.ts';
import { getPMO } from '../session/session.ts';
import type { RequestProps } from './builders.ts';
import { exchange, exchangeFile } from './exchange.ts';
import { RequestFailure } from './failure.ts';
import { getIsOnline, isOnline, setOnline } from './online.ts';
import { isAnswer, judge } from './verdict.ts';

export async function makeDirectRequest(
  props: RequestProps,
  signal?: AbortSignal,
): Promise<string> {
  // Read before anything is awaited: another user may log in meanwhile, whose token must not be sent.
  const { QTOK } = getPMO();
  try {
    const reply = await exchange({ ...props, timeout: timeoutOf(props), QTOK }, signal);
    // While offline, one good reply isn't enough: only a probe sets the client online again. Otherwise a
    // server that fails at the probe and replies to other requests would switch the client back and forth.
    if (isOnline() && isAnswer(judge(reply))) setOnline(true);
    else void getIsOnline(true);
    return reply;
  } catch (error) {
    // An aborted request says nothing about the server.
    if (error instanceof RequestFailure && !signal?.aborted) void getIsOnline(true);
    throw error;
  }
}

/** Shorter while offline, but half a minute if the caller can wait: the network may just be slow. */
function timeoutOf({ timeout }: RequestProps): number {
  if (isOnline()) return timeout ?? CONST.FIVE_MINUTES;
  return Math.min(timeout ?? CONST.TEN_SECONDS, CONST.HALF_MINUTE);
}

/** Downloads a file. The server asks for no token: whoever knows the address may have it. */
export async function download(url: string, signal?: AbortSignal): Promise<Blob> {
  try {
    const file = await exchangeFile(url, signal);
    // Files may come from another host, so this doesn't show that the server is back.
    if (!isOnline()) void getIsOnline();
    return file;
  } catch (error) {
    if (error instanceof RequestFailure) void getIsOnline();
    throw error;
  }
}
