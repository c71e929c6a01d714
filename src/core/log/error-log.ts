/**
 * The client's diagnostics: what nobody handled, kept on the device until the user sends it to the
 * support. Logging never fails its caller and never waits; an error that can't be written yet is
 * written with the next one.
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
/** Entries that wait in memory at most. */
const WAITING = 100;

let user = { username: 'None', lprty: '0' };
let waiting: string[] = [];
let written = Promise.resolve();

/** The name that the next entries are signed with. */
export function signErrorsAs(session: { username: string; lprty: string }): void {
  user = session;
}

errors.add((error) => {
  const entry = describe(error);
  if (!entry) return;
  waiting.push(entry);
  write();
});

/** Logs from now on whatever reaches the page's border, and writes what has waited. */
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
    // Work that ended with its page is no error.
    const hasEnded = event.reason instanceof DOMException && event.reason.name === 'AbortError';
    if (hasEnded) event.preventDefault();
    else logError(event.reason);
  });
  write();
}

export async function readErrorLog(): Promise<string> {
  await written;
  return (await readJournal('errors')) + waiting.join('');
}

function write(): void {
  written = written.then(async () => {
    const entries = waiting;
    if (entries.length === 0) return;
    waiting = [];
    try {
      await append('errors', entries);
    } catch {
      waiting = [...entries, ...waiting].slice(-WAITING);
    }
  });
}

/** The entry's text, '' when the error says nothing at all. */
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
