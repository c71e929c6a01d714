/** The photo of the user who is logged in: a plain file, read again only when its address changes. */
import { CONST } from '../../core/constants.ts';
import { getPMO } from '../../core/session/session.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { getKV } from '../../core/store/store.ts';
import { exec } from '../../device/bridge.ts';
import type { Run } from '../engine/run.ts';

export async function readUserPhoto(): Promise<File | undefined> {
  const address = await getKV(photoKey(getPMO().id));
  return address ? exec('Files', 'read', [address]) : undefined;
}

const photoKey = (user: string) => `logged_user_${user}`;

/** Keeps where the file lies under `logged_user_<id>`, '' for a user without a photo. */
export async function loadUserPhoto(run: Run): Promise<void> {
  const { id, photoUrl, protocol, endpoint } = run.session;
  const key = photoKey(id);
  const [kept, [keptFrom = '']] = await Promise.all([getKV(key), getChangeCodes([key])]);
  if (keptFrom === photoUrl) return;

  let address = '';
  if (photoUrl) {
    run.progress('Loading your photo');
    const path = photoUrl.replace(/-fcode\d+-/, '');
    const photo = await download(`${protocol}://${endpoint}${path}`, run.signal);
    // Without an answer the last photo stays; no load fails for it.
    if (!photo) return;
    address = await exec('Files', 'write', [new File([photo], key, { type: photo.type })]);
  }
  await run.store([[key, address, photoUrl]]);
  if (kept) await exec('Files', 'remove', [kept]);
}

async function download(url: string, signal: AbortSignal): Promise<Blob | undefined> {
  const patience = AbortSignal.timeout(CONST.TEN_SECONDS);
  try {
    const answer = await fetch(url, { signal: AbortSignal.any([signal, patience]) });
    const file = answer.ok ? await answer.blob() : undefined;
    // The log-in page of a public network is no photo.
    return file?.type.startsWith('image/') ? file : undefined;
  } catch {
    signal.throwIfAborted();
    return undefined;
  }
}
