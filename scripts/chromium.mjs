/** The Chromium that the tests and the bench drive: the system's own, or the one named by CHROMIUM. */
import { execFileSync } from 'node:child_process';

/** The headless shell comes first, since it takes half the processor's time. */
const NAMES = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'];

/** The browser's own test film in place of a camera. */
export const CAMERA = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];

/** Its absolute path, or the empty text when there is none. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const search = NAMES.map((name) => `command -v ${name}`).join(' || ');
  return execFileSync('sh', ['-c', `${search} || true`], { encoding: 'utf8' }).trim();
}
