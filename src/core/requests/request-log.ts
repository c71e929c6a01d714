/**
 * What was asked of the server and what it said, for the support. Kept only while Debugging is on,
 * one row a request, without passwords and tokens; what still runs is told from memory.
 */
import { debugConsoleLog } from '../log/debug-console.ts';
import { logError } from '../errors.ts';
import { append, clearJournal, readJournal } from '../log/journal.ts';
import { mask } from '../log/mask.ts';
import { modes } from '../modes.ts';
import type { RequestProps } from './builders.ts';

export interface LoggedRequest {
  readonly transactionId: string;
  readonly url: string;
  readonly data?: string;
  /** In milliseconds since 1970. */
  readonly startExecuting: number;
  readonly endExecuting?: number;
  /** The HTTP status; absent while the request runs and when no answer came. */
  readonly status?: number;
  readonly response?: string;
  readonly failureCause?: string;
}

type Outcome = Pick<LoggedRequest, 'status' | 'response' | 'failureCause'>;

/** Of a longer reply only the beginning is kept, so that it doesn't drive out all the others. */
const LONGEST_REPLY = 50_000;

const running = new Set<LoggedRequest>();

/** The answered function closes the record. */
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

/** Masked first: of a secret that the cut went through, nothing would show what it is. */
function shorten(reply: string): string {
  return mask(reply).slice(0, LONGEST_REPLY);
}

/** Each text by itself: in one that holds others, nobody could tell where a reply that was cut off ends. */
function masked(request: LoggedRequest): LoggedRequest {
  const fields = Object.entries(request) as [string, unknown][];
  return Object.fromEntries(
    fields.map(([name, value]) => [name, typeof value === 'string' ? mask(value) : value]),
  ) as unknown as LoggedRequest;
}

/** The oldest first. */
export async function readRequestLog(): Promise<LoggedRequest[]> {
  const ended = (await readJournal('requests')).split('\n').flatMap(decodeRow);
  return [...ended, ...running];
}

/** Older versions have told more, and cut some so that nobody can read them. */
function decodeRow(text: string): readonly LoggedRequest[] {
  try {
    return [masked(JSON.parse(text) as LoggedRequest)];
  } catch {
    return [];
  }
}

export function clearRequestLog(): Promise<void> {
  return clearJournal('requests');
}
