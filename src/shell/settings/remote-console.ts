/**
 * Lets the support look on from afar. The console's script is code of another host: it is loaded
 * only where the deployment names it with its digest, over https, and runs only when it matches.
 */
import { config } from '../../core/session/config.ts';
import { exec } from '../../device/bridge.ts';

const ID = 'remoteConsole';
let policy: Pick<TrustedTypePolicy, 'createScriptURL'> | undefined;

export async function showRemoteConsole(isOn: boolean): Promise<void> {
  const shown = document.getElementById(ID);
  if (!isOn) {
    if (!shown) return;
    shown.remove();
    // What it has put on the page; the client has no frames of its own.
    for (const frame of document.querySelectorAll('iframe')) frame.remove();
    return;
  }
  const { script, digest } = config().remoteConsole;
  if (shown || !script.startsWith('https://') || !digest) return;

  const element = document.createElement('script');
  element.id = ID;
  element.integrity = digest;
  element.crossOrigin = 'anonymous';
  document.head.append(element);
  // The console finds this device by its id.
  const { uid } = await exec('Device', 'facts', []);
  const address = `${script}?${uid}`;
  policy ??= window.trustedTypes?.createPolicy('console', {
    createScriptURL: (url: string) => url,
  });
  element.src = (policy?.createScriptURL(address) ?? address) as string;
}
