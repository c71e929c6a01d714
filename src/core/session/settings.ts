/** Settings of this device, shared by all its users. Each is stored as text, under the id of its control. */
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
