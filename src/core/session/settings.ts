/**
 * What the user sets on this device, for everyone who uses it. Each choice is kept under the id of its
 * control, as a text.
 */
import { getKVs } from '../store/store.ts';

const DEFAULTS = {
  ddPhotoDownload: 'mine',
  ddCameraSettings: '1',
  chkHighRes: 'false',
  chkEmulateOffline: 'false',
  chkJSConsole: 'false',
  chkDebugging: 'false',
};

export type Setting = keyof typeof DEFAULTS;
type Settings = Readonly<Record<Setting, string>>;

export const SETTINGS = Object.keys(DEFAULTS) as Setting[];

export async function readSettings(): Promise<Settings> {
  const kept = await getKVs(SETTINGS);
  return Object.fromEntries(
    SETTINGS.map((name, index) => [name, kept[index] ?? DEFAULTS[name]]),
  ) as Settings;
}
