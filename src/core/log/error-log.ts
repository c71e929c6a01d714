/**
 * The error log: errors that nobody handled, stored on the device until the user sends them to the support.
 * Logging neither throws nor blocks; an entry that can't be stored yet is stored with the next one.
 */
import { VERSION } from '../constants.ts';
import { errors, logError } from '../errors.ts';
import { append, readJournal } from './journal.ts';
import { mask } from './mask.ts';

const LINES = [
  ['message', 'Error message: '],
  ['name', 'Error name: '],
  ['description', 'Error description: '],
  ['number', 'Error number: '],
  ['fileName', 'Error filename: '],
  ['lineNumber', 'Error line number: '],
  ['line', 'Error line number: '],
  ['stack', 'Error stack: '],
] as const;
/** How many entries are held in memory at most while none can be stored. */
const MOST_PENDING = 100;

let user = { username: 'None', lprty: '0' };
let pending: string[] = [];
let written = Promise.resolve();

/** Sets the user whom all later entries name. */
export function signErrorsAs(session: { username: string; lprty: string }): void {
  user = session;
}

errors.add((error) => {
  const entry = describe(error);
  if (!entry) return;
  pending.push(entry);
  write();
});

/** Logs all uncaught errors of the page from now on, and stores the entries that were held in memory. */
export function openErrorLog(): void {
  addEventListener('error', (event) =>
    logError(
      event.error ?? {
        message: event.message,
        fileName: event.filename,
        lineNumber: event.lineno,
      },
    ),
  );
  addEventListener('unhandledrejection', (event) => {
    // Work is aborted when its page closes: that is no error.
    const isAbort = event.reason instanceof DOMException && event.reason.name === 'AbortError';
    if (isAbort) event.preventDefault();
    else logError(event.reason);
  });
  write();
}

export async function readErrorLog(): Promise<string> {
  await written;
  return (await readJournal('errors')) + pending.join('');
}

function write(): void {
  written = written.then(async () => {
    const entries = pending;
    if (entries.length === 0) return;
    pending = [];
    try {
      await append('errors', entries);
    } catch {
      pending = [...entries, ...pending].slice(-MOST_PENDING);
    }
  });
}

/** The text of an entry; '' for an error without any detail. */
function describe(error: unknown): string {
  const fields = Object(typeof error === 'string' ? { message: error } : error) as Record<
    string,
    unknown
  >;
  const lines = LINES.filter(
    ([field]) => fields[field] !== undefined && fields[field] !== null,
  ).map(([field, label]) => `${label}${String(fields[field])}.`);
  if (lines.length === 0) return '';
  const now = new Date();
  return mask(
    [
      ...lines,
      `Logged User: ${user.username} ID=${user.lprty}`,
      `Error occured on ${now.toDateString()}  at ${now.toTimeString()}`,
      `Application version ${VERSION}`,
      '\r\n\r\n',
    ].join('\r\n'),
  );
}
