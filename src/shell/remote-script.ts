/** Scripts of other hosts, which only the deployment's settings can name. */
import type { RemoteScript } from '../core/session/config.ts';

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
    element.onload = () => resolve();
    element.onerror = () => reject(new Error(`${script} could not be loaded.`));
  });
}
