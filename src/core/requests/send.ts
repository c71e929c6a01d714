/**
 * The client's one door to the server, for what is asked at once and for what the queue sends. A
 * request gives the text of the reply or says why there is none.
 */
import { CONST } from '../constants.ts';
import { getPMO } from '../session/session.ts';
import type { RequestProps } from './builders.ts';
import { exchange } from './exchange.ts';
import { RequestFailure } from './failure.ts';
import { getIsOnline, isOnline, setOnline } from './online.ts';

export async function makeDirectRequest(
  props: RequestProps,
  signal?: AbortSignal,
): Promise<string> {
  // Taken before anything is awaited: nothing goes out with the token of whoever logs in meanwhile.
  const { QTOK } = getPMO();
  try {
    const reply = await exchange({ ...props, timeout: timeoutOf(props), QTOK }, signal);
    setOnline(true);
    return reply;
  } catch (error) {
    if (error instanceof RequestFailure) void getIsOnline(true);
    throw error;
  }
}

function timeoutOf({ timeout = CONST.FIVE_MINUTES, form }: RequestProps): number {
  // A photo takes its time on a slow network, which we may believe to be none.
  return isOnline() || form ? timeout : CONST.TEN_SECONDS;
}
