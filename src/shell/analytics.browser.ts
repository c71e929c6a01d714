/*
 * Logs in with different configurations and sessions against a mocked agent, and checks when its
 * script is added to the page and which data it gets. The mocked `append` fires the script's load
 * event itself, so the awaited load ends without a network. The cases share one abort controller,
 * so the one that aborts it comes last.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { loadConfig } from '../core/session/config.ts';
import { startClient } from '../testing/client.ts';
import { identifyUser } from './analytics.ts';

const initialize = vi.fn();
const identify = vi.fn();
const leaving = new AbortController();
const who = { visitor: { id: 'ann' }, account: { id: 'vista' } };

/** Scripts arrive at once, and none is really fetched. */
const append = vi.spyOn(document.head, 'append').mockImplementation((script) => {
  queueMicrotask(() => (script as HTMLScriptElement).onload?.(new Event('load')));
});

beforeEach(async () => {
  // `identifyUser` looks the agent up on the global object once the script has loaded, so the
  // mocks must be there before the log-in.
  vi.stubGlobal('pendo', { initialize, identify });
  append.mockClear();
});

async function logIn(script: string, session: object): Promise<void> {
  const analytics = { script, digest: '', key: 'k-1' };
  await startClient({ session, server: () => ({ analytics }) });
  await loadConfig();
  await identifyUser(leaving.signal);
}

// Each case fails one half of the guard, which returns before a load is begun and remembered.
test.each([
  ['an organization that wants none', 'https://agent.example/{key}.js', {}],
  ['an agent that doesn’t come over https', 'http://agent.example/a.js', { sendAnalytics: true }],
  ['a deployment without an agent', '', { sendAnalytics: true }],
])('Nothing is loaded for %s', async (_case, script, session) => {
  await logIn(script, { ...session, analytics: who });
  expect(append).not.toHaveBeenCalled();
});

test('The agent learns who is there once the organization has allowed it, and when they have left', async () => {
  await logIn('https://agent.example/{key}.js', { sendAnalytics: true, analytics: who });
  const [[script]] = append.mock.calls as [[HTMLScriptElement]];
  expect(script.src).toBe('https://agent.example/k-1.js');
  expect(initialize).toHaveBeenCalledWith({
    visitor: { id: 'ann', screen_width: screen.width, screen_height: screen.height },
    account: { id: 'vista' },
  });
  leaving.abort();
  expect(identify).toHaveBeenCalledWith({ visitor: { id: '' }, account: { id: '' } });
});
