/** Scripts of other hosts, which only the deployment's settings can name. */
import { CONST } from '../core/constants.ts';
import type { RemoteScript } from '../core/session/config.ts';

let hasCome = false;
let policy: Pick<TrustedTypePolicy, 'createScriptURL'> | undefined;

/** Runs it once it has come, over https only, and only when it matches its digest where it has one. */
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
      hasCome = true;
      resolve();
    };
    element.onerror = () => reject(new Error(`${script} could not be loaded.`));
  });
}

/**
 * What runs already can't be stopped, and would watch the next user, whose organization may not allow it:
 * the page starts anew. What the log-out still has to tell the server gets some time before that.
 */
export async function leaveScriptsBehind(told?: Promise<unknown>): Promise<void> {
  if (!hasCome) return;
  // What the next user types now would be lost.
  document.body.inert = true;
  try {
    await Promise.race([told, new Promise((resolve) => setTimeout(resolve, CONST.TEN_SECONDS))]);
  } finally {
    location.reload();
  }
}
