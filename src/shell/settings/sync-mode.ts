/**
 * AUTO or ON-DEMAND: the server proposes, the user decides. The choice is kept for each user.
 * Whoever depends on it hears of it with the session.
 */
import { setMode, type SyncMode } from '../../core/session/modes.ts';
import { hasCalls } from '../../core/queue/queue.ts';
import { getPMO } from '../../core/session/session.ts';
import { getKV, setKV } from '../../core/store/store.ts';

const key = () => `chkSyncModeValue${getPMO().id}`;

/** Takes up the choice of the user who has just come in. */
export async function restoreSyncMode(): Promise<void> {
  const kept = await getKV(key());
  setMode('chkSyncModeValue', kept === 'AUTO' || kept === 'ON-DEMAND' ? kept : '');
}

export async function chooseSyncMode(mode: SyncMode): Promise<void> {
  await setKV(key(), mode);
  setMode('chkSyncModeValue', mode);
  // What has waited for a refresh goes out now.
  if (mode === 'AUTO') void hasCalls(true);
}
