/** Stores and applies the settings. The support's switches are reset at the log-out. */
import { getIsOnline, setOnline } from '../../core/requests/online.ts';
import { clearRequestLog } from '../../core/requests/request-log.ts';
import { modes, setMode } from '../../core/modes.ts';
import { readSettings, type Setting } from '../../core/session/settings.ts';
import { commit, onChanged, setKV } from '../../core/store/store.ts';
import { showRemoteConsole } from './remote-console.ts';

export const DOWNLOADS = [
  { id: 'none', name: 'No Attachments' },
  { id: 'mine', name: 'Attachments to My Work' },
  { id: 'all', name: 'Attachments to All Work' },
] as const;

export const CAMERA = [
  { id: '0', name: 'Take High Quality Photos' },
  { id: '1', name: 'Take Standard Quality Photos' },
] as const;

/** Switched off at the log-out. */
export const SWITCHES = [
  'chkEmulateOffline',
  'chkHighRes',
  'chkJSConsole',
  'chkDebugging',
] as const;

/** Applies the stored settings, and later those that another window changes. */
export async function followSettings(): Promise<void> {
  onChanged((keys, elsewhere) => {
    if (elsewhere && SWITCHES.some((name) => keys.includes(name))) void applySettings();
  });
  await applySettings();
}

async function applySettings(): Promise<void> {
  const settings = await readSettings();
  for (const name of SWITCHES) apply(name, settings[name]);
}

export async function saveSetting(name: Setting, value: string): Promise<void> {
  await setKV(name, value);
  apply(name, value);
  if (name === 'chkDebugging' && value !== 'true') await clearRequestLog();
}

/**
 * Resets the switches and clears the request log, so that the next user gets neither. This works on a full
 * disk, too, since it only removes values.
 */
export async function resetSwitches(): Promise<void> {
  await commit(SWITCHES.map((name) => [name, () => undefined]));
  for (const name of SWITCHES) apply(name, 'false');
  await clearRequestLog();
}

function apply(name: Setting, value: string): void {
  const isOn = value === 'true';
  if (name === 'chkDebugging') setMode('chkDebugging', isOn);
  if (name === 'chkEmulateOffline' && isOn !== modes.emulatedOffline) {
    setMode('emulatedOffline', isOn);
    if (isOn) setOnline(false);
    else void getIsOnline(true);
  }
  if (name === 'chkJSConsole') {
    setMode('activateConsole', isOn);
    void showRemoteConsole(isOn);
  }
}
