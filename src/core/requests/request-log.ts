/**
 * Logs requests and their replies for the support, without passwords and tokens, while Debugging is on. Each
 * request becomes one stored row when it has ended; until then it is held in memory.
 */
import { debugConsoleLog } from '../log/debug-console.ts';
import { logError } from '../errors.ts';
import { append, clearJournal, readJournal } from '../log/journal.ts';
import { mask } from '../log/mask.ts';
import { modes } from '../modes.ts';
import { decodeJSON } from '../store/stored.ts';
import type { RequestProps } from './builders.ts';

export interface LoggedRequest {
  readonly transactionId: string;
  readonly url: string;
  readonly data?: string;
  /** In milliseconds since 1970. */
  readonly startExecuting: number;
  readonly endExecuting?: number;
  /** The HTTP status; absent while the request runs and if there was no reply. */
  readonly status?: number;
  readonly response?: string;
  readonly failureCause?: string;
}

type Outcome = Pick<LoggedRequest, 'status' | 'response' | 'failureCause'>;

/** In characters. Longer replies are cut, so that one of them doesn't push all others out of the log. */
const LONGEST_REPLY = 50_000;

const running = new Set<LoggedRequest>();

/** Begins an entry, and returns the function that ends it. */
export function logRequest({ url, data }: RequestProps): (outcome: Outcome) => void {
  if (!modes.chkDebugging && !modes.activateConsole) return () => {};
  const started = masked({
    transactionId: crypto.randomUUID(),
    url,
    ...(data !== undefined && { data }),
    startExecuting: Date.now(),
  });
  debugConsoleLog(`MakeRequest: ${JSON.stringify(started)}`);
  if (modes.chkDebugging) running.add(started);
  return ({ response, ...outcome }) => {
    const ended: LoggedRequest = {
      ...started,
      endExecuting: Date.now(),
      ...outcome,
      ...(response !== undefined && { response: shorten(response) }),
    };
    const text = JSON.stringify(ended);
    debugConsoleLog(`OnLoad: ${text}`);
    if (running.delete(started) && modes.chkDebugging) {
      append('requests', [`${text}\n`]).catch(logError);
    }
  };
}

/** Masks before it cuts: half of a secret might no longer be recognized as one. */
function shorten(reply: string): string {
  return mask(reply).slice(0, LONGEST_REPLY);
}

/** Masks each field by itself: in the JSON of the whole entry, the end of a cut reply couldn't be found. */
function masked(request: LoggedRequest): LoggedRequest {
  const fields = Object.entries(request) as [string, unknown][];
  return Object.fromEntries(
    fields.map(([name, value]) => [name, typeof value === 'string' ? mask(value) : value]),
  ) as unknown as LoggedRequest;
}

/** The oldest first. */
export async function readRequestLog(): Promise<LoggedRequest[]> {
  const rows = (await readJournal('requests')).split('\n').map(decodeJSON);
  return [...rows.filter((row) => row !== undefined), ...running] as LoggedRequest[];
}

export function clearRequestLog(): Promise<void> {
  return clearJournal('requests');
}
