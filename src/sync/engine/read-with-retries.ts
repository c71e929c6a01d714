/** Repeats a read that fails, for as long as another try may help. */
import { CONST } from '../../core/constants.ts';
import { logError } from '../../core/errors.ts';
import { LoadFailure } from '../../core/reads/failure.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { decodeReply, type Reply } from '../../core/requests/reply.ts';
import type { Fields } from '../../core/text/decode.ts';
import { pause } from './pause.ts';

interface Retries {
  /** Names the data for the user if all tries fail. */
  readonly subject: string;
  readonly tries: number;
  readonly signal: AbortSignal;
  /** Sends a request when it is its turn. */
  readonly send: (ask: () => Promise<string>) => Promise<string>;
  /** Resolves when the server can be reached; without it, the read fails. */
  readonly reachServer?: () => Promise<void>;
  readonly onRetry: (attempt: number) => void;
}

/** `ask` sends the request; `decode` returns undefined for a reply of the wrong shape. */
export async function readWithRetries<T>(
  ask: () => Promise<string>,
  decode: (fields: Fields) => T | undefined,
  { subject, tries, signal, send, reachServer, onRetry }: Retries,
): Promise<Reply<T>> {
  let started = 0;
  const askNow = () => {
    started = Date.now();
    return ask();
  };
  for (let tried = 1; ; tried += 1) {
    let reply = '';
    let failure: RequestFailure;
    try {
      reply = await send(askNow);
      return decodeReply(reply, decode);
    } catch (error) {
      signal.throwIfAborted();
      if (!(error instanceof RequestFailure)) {
        // A fault in our own code: to send the request again wouldn't help.
        logError(error);
        throw new LoadFailure(subject, error, reply);
      }
      failure = error;
    }
    const isUnanswered = ['offline', 'timeout'].includes(failure.reason);
    const isLast = tried === tries || Date.now() - started >= CONST.HALF_MINUTE;
    const isDown = (isUnanswered || isLast) && !(await getIsOnline());
    if (isDown && reachServer) {
      await reachServer();
      tried = 0;
      continue;
    }
    if (isDown && isUnanswered) failure = new RequestFailure('offline');
    if (isDown || isLast) throw new LoadFailure(subject, failure, reply);
    onRetry(tried + 1);
    await pause(CONST.THREE_SECONDS, signal);
  }
}
