/**
 * Usage analytics, for organizations that want them. The agent's script is loaded only once a log-in has
 * allowed it, and gets no data of users whose organization hasn't.
 */
import { config } from '../core/session/config.ts';
import { getPMO } from '../core/session/session.ts';
import { runScript } from './remote-script.ts';

interface Who {
  readonly visitor: object;
  readonly account: object;
}

interface Agent {
  initialize(who: Who): void;
  identify(who: Who): void;
}

const NOBODY: Who = { visitor: { id: '' }, account: { id: '' } };

let loading: Promise<void> | undefined;

/** Tells the agent who the user is, until the signal ends. Without a network the next log-in tries again. */
export async function identifyUser(signal: AbortSignal): Promise<void> {
  const { script, digest, key } = config().analytics;
  const { sendAnalytics, analytics } = getPMO();
  if (!sendAnalytics || !script.startsWith('https://')) return;
  loading ??= runScript('analytics', { script: script.replace('{key}', key), digest });
  try {
    await loading;
  } catch {
    loading = undefined;
    return;
  }
  if (signal.aborted) return;
  const { width: screen_width, height: screen_height } = screen;
  const agent = (globalThis as { pendo?: Agent }).pendo;
  agent?.initialize({
    visitor: { ...analytics.visitor, screen_width, screen_height },
    account: analytics.account,
  });
  signal.addEventListener('abort', () => agent?.identify(NOBODY));
}
