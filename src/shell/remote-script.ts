/** Scripts of other hosts, which only the deployment's settings can name. */
import { CONST } from '../core/constants.ts';
import type { RemoteScript } from '../core/session/config.ts';

let hasRun = false;
let policy: Pick<TrustedTypePolicy, 'createScriptURL'> | undefined;

/** Loads a script over https and runs it. If it has a digest, it must match. */
export function runScript(id: string, { script, digest }: RemoteScript): Promise<void> {
  const element = document.createElement('script');
  element.id = id;
  element.integrity = digest;
  element.crossOrigin = 'anonymous';
  policy ??= window.trustedTypes?.createPolicy('remote', {
    createScriptURL(url: string) {
      if (!url.startsWith('https://')) throw new Error('Only https may bring scripts.');
      return url;
    },
  });
  element.src = (policy?.createScriptURL(script) ?? script) as string;
  document.head.append(element);
  return new Promise((resolve, reject) => {
    element.onload = () => {
      hasRun = true;
      resolve();
    };
    element.onerror = () => reject(new Error(`${script} could not be loaded.`));
  });
}

/**
 * Reloads the page if a script has run, since it can't be stopped and the next user's organization may not
 * allow it. `pending` is what the log-out still has to send; it gets some time before that.
 */
export async function stopRemoteScripts(pending?: Promise<unknown>): Promise<void> {
  if (!hasRun) return;
  // What the next user types now would be lost.
  document.body.inert = true;
  try {
    await Promise.race([pending, new Promise((resolve) => setTimeout(resolve, CONST.TEN_SECONDS))]);
  } finally {
    location.reload();
  }
}
