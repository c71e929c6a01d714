/**
 * The client's one door to the server, for what is asked at once and for what the queue sends. A
 * request gives the text of the reply or says why there is none.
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
  // Taken before anything is awaited: nothing goes out with the token of whoever logs in meanwhile.
  const { QTOK } = getPMO();
  try {
    const reply = await exchange({ ...props, timeout: timeoutOf(props), QTOK }, signal);
    // A server that was lost is back once it answers the plain read, too. Where it gave this and not that, the
    // client would find and lose it without end.
    if (isOnline() && isAnswer(judge(reply))) setOnline(true);
    else void getIsOnline(true);
    return reply;
  } catch (error) {
    // What was broken off says nothing of the server.
    if (error instanceof RequestFailure && !signal?.aborted) void getIsOnline(true);
    throw error;
  }
}

/** A network so slow that the client believes there is none gets half a minute, where that is worth waiting for. */
function timeoutOf({ timeout }: RequestProps): number {
  if (isOnline()) return timeout ?? CONST.FIVE_MINUTES;
  return Math.min(timeout ?? CONST.TEN_SECONDS, CONST.HALF_MINUTE);
}

/** A file of the server's, which it gives to everybody who knows the address. */
export async function download(url: string, signal?: AbortSignal): Promise<Blob> {
  try {
    const file = await exchangeFile(url, signal);
    // Files may lie elsewhere: that they can be had says little of the server.
    if (!isOnline()) void getIsOnline();
    return file;
  } catch (error) {
    if (error instanceof RequestFailure) void getIsOnline();
    throw error;
  }
}
