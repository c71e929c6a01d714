/** Makes known what brings the files of the user's records to the device. */
import { registerData } from '../sync/modules.ts';

const atHand = () => import('./files/at-hand.ts');

export function registerPhotos(): void {
  registerData({ loaders: { loadThumbs: async (run) => (await atHand()).loadThumbs(run) } });
}

/** For whom is in, until they leave. */
export async function keepFilesAtHand(signal: AbortSignal): Promise<void> {
  await (await atHand()).keepAtHand(signal);
}
