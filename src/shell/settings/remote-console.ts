/**
 * A remote console for the support. Its script comes from another host, so it is loaded only over https, and
 * only if the deployment's settings name it with its digest.
 */
import { config } from '../../core/session/config.ts';
import { device } from '../../device/bridge.ts';
import { runScript } from '../remote-script.ts';

const ID = 'remoteConsole';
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
  if (!script.startsWith('https://') || !digest) return;
  // The console finds this device by its id.
  const { uid } = await device.phone.facts();
  if (document.getElementById(ID)) return;
  // Without a network there is nobody who could look on.
  runScript(ID, { script: `${script}?${uid}`, digest }).catch(() => {});
}
