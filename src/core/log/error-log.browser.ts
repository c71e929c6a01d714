import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../device/bridge.ts';
import { webServices } from '../../device/web/services.ts';
import { TABLES } from '../store/database.ts';
import { logError } from '../errors.ts';
import { openErrorLog, readErrorLog, signErrorsAs } from './error-log.ts';

const openDatabase = () => provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

test('errors from before the log is open are kept and written then', async () => {
  logError(new Error('too early'));
  await readErrorLog().catch(() => {});
  openDatabase();
  openErrorLog();
  expect(await readErrorLog()).toContain('Error message: too early.');
});

test('an entry says what, who, when and which version', async () => {
  openDatabase();
  signErrorsAs({ username: 'Ann Lee', lprty: '77' });
  logError({ message: 'no row', line: 12, stack: null });
  expect(await readErrorLog()).toMatch(
    /^Error message: no row\.\r\nError line number: 12\.\r\nLogged User: Ann Lee ID=77\r\nError occured on \w{3} \w{3} \d\d \d{4} {2}at \d\d:\d\d:\d\d GMT.*\r\nApplication version 4\.1\.2\r\n\r\n\r\n$/,
  );
});

test.each([
  ['an object that says nothing', {}, ''],
  ['nothing at all', undefined, ''],
  ['a text', 'lost', 'Error message: lost.'],
  ['a secret', new Error('login?j_password=demo&tz=1'), 'login?j_password=****&tz=1'],
])('%s', async (_, error, logged) => {
  openDatabase();
  logError(error);
  const log = await readErrorLog();
  expect(logged ? log.includes(logged) : log === '').toBe(true);
});

test('entries come in their order, and the oldest go when a megabyte is passed', async () => {
  openDatabase();
  const long = 'x'.repeat(100_000);
  for (let number = 10; number < 30; number++) {
    logError({ message: `${number} ${long}` });
    if (number % 3 === 0) await readErrorLog();
  }
  const log = await readErrorLog();
  expect([...log.matchAll(/message: (\d+)/g)].map(([, number]) => Number(number))).toEqual([
    21, 22, 23, 24, 25, 26, 27, 28, 29,
  ]);
});

test('what nobody handled reaches the log, but not what ended with its page', async () => {
  openDatabase();
  dispatchEvent(new ErrorEvent('error', { error: new Error('nobody handled this') }));
  const reject = (reason: unknown) =>
    dispatchEvent(
      new PromiseRejectionEvent('unhandledrejection', {
        promise: Promise.resolve(),
        reason,
        cancelable: true,
      }),
    );
  const isReported = [new Error('nor this'), AbortSignal.abort().reason].map(reject);
  expect(isReported).toEqual([true, false]);
  const log = await readErrorLog();
  expect(log).toContain('nobody handled this');
  expect(log).toContain('nor this');
  expect(log).not.toContain('AbortError');
});
