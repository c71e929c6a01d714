import { expect, test } from 'vitest';
import { loadConfig } from '../../core/session/config.ts';
import { startClient } from '../../testing/client.ts';
import { showRemoteConsole } from './remote-console.ts';

const SCRIPT = 'https://console.example/console.js';

async function configure(remoteConsole: object): Promise<void> {
  await startClient({ server: () => ({ remoteConsole }) });
  await loadConfig();
}

const loaded = () => document.querySelector<HTMLScriptElement>('#remoteConsole');

test.each([
  ['nothing is configured', {}],
  [
    'the address is not secure',
    { script: 'http://console.example/console.js', digest: 'sha384-A' },
  ],
  ['the digest is missing', { script: SCRIPT }],
])('loads nothing when %s', async (_, remoteConsole) => {
  await configure(remoteConsole);
  await showRemoteConsole(true);
  expect(loaded()).toBeNull();
});

test('runs only the script that has the configured digest, until it is switched off', async () => {
  await configure({ script: SCRIPT, digest: 'sha384-A' });
  await showRemoteConsole(true);
  expect(loaded()).toMatchObject({ integrity: 'sha384-A', crossOrigin: 'anonymous' });
  expect(loaded()!.src).toMatch(/^https:\/\/console\.example\/console\.js\?[\w-]+$/);
  await showRemoteConsole(false);
  expect(loaded()).toBeNull();
});
