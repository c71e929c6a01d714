import { expect, onTestFinished, test, vi } from 'vitest';
import { startClient } from '../../testing/client.ts';
import { setMode } from '../modes.ts';
import { logRequest, readRequestLog } from './request-log.ts';

test('a long reply about persons is cut where nobody is named, and stays readable', async () => {
  await startClient();
  setMode('chkDebugging', true);
  onTestFinished(() => setMode('chkDebugging', false));
  const persons = Array.from({ length: 2000 }, () => ({ FV_P_NAME: 'Ann "Nan" Lee', n: 1 }));
  // The cut falls on another letter each time.
  const begun = Array.from({ length: 15 }, (_, index) => 'x'.repeat(2 * index));
  for (const filler of begun) {
    const close = logRequest({ method: 'GET', url: 'https://server.example/' });
    close({ status: 200, response: JSON.stringify({ filler, persons }) });
  }
  await vi.waitFor(async () => {
    const log = await readRequestLog();
    expect(log.filter(({ status }) => status === 200)).toHaveLength(begun.length);
  });
  expect(JSON.stringify(await readRequestLog())).not.toMatch(/Ann|Nan|Lee/);
});
