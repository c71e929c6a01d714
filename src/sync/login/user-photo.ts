/** The photo of the user who is logged in. It is downloaded again only when its address has changed. */
import { CONST } from '../../core/constants.ts';
import { getPMO } from '../../core/session/session.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { getKV } from '../../core/store/store.ts';
import { device } from '../../device/bridge.ts';
import type { Run } from '../engine/run.ts';

export async function readUserPhoto(): Promise<File | undefined> {
  const address = await getKV(photoKey(getPMO().id));
  return address ? device.files.read(address) : undefined;
}

const photoKey = (user: string) => `logged_user_${user}`;

/**
 * Stores the file, and its address on this device under `logged_user_<id>`: '' for a user without a photo.
 */
export async function loadUserPhoto(run: Run): Promise<void> {
  const { id, photoUrl, protocol, endpoint } = run.session;
  const key = photoKey(id);
  const [storedAddress, [storedUrl = '']] = await Promise.all([getKV(key), getChangeCodes([key])]);
  if (storedUrl === photoUrl) return;

  let address = '';
  if (photoUrl) {
    run.progress('Loading your photo');
    const path = photoUrl.replace(/-fcode\d+-/, '');
    const photo = await download(`${protocol}://${endpoint}${path}`, run.signal);
    // If it can't be downloaded the last photo stays: that is no failed load.
    if (!photo) return;
    address = await device.files.write(new File([photo], key, { type: photo.type }));
  }
  await run.store([[key, address, photoUrl]]);
  if (storedAddress) await device.files.remove(storedAddress);
}

async function download(url: string, signal: AbortSignal): Promise<Blob | undefined> {
  const timeout = AbortSignal.timeout(CONST.TEN_SECONDS);
  try {
    const response = await fetch(url, { signal: AbortSignal.any([signal, timeout]) });
    const file = response.ok ? await response.blob() : undefined;
    // A public network may have sent its log-in page instead.
    return file?.type.startsWith('image/') ? file : undefined;
  } catch {
    signal.throwIfAborted();
    return undefined;
  }
}
