/**
 * AUTO or ON-DEMAND: the server proposes, the user decides. The choice is kept for each user.
 * Whoever depends on it hears of it with the session.
 */
import { hasCalls } from '../../core/queue/queue.ts';
import { setMode, type SyncMode } from '../../core/modes.ts';
import { getPMO } from '../../core/session/session.ts';
import { getKV, onChanged, setKV } from '../../core/store/store.ts';

const key = () => `chkSyncModeValue${getPMO().id}`;

/** Takes up the choice of the user who has just come in, and what they choose later in another window. */
export async function restoreSyncMode(signal: AbortSignal): Promise<void> {
  const restore = async () => {
    const kept = await getKV(key());
    setMode('chkSyncModeValue', kept === 'AUTO' || kept === 'ON-DEMAND' ? kept : '');
  };
  onChanged((keys, elsewhere) => {
    if (elsewhere && keys.includes(key())) void restore();
  }, signal);
  await restore();
}

export async function chooseSyncMode(mode: SyncMode): Promise<void> {
  await setKV(key(), mode);
  setMode('chkSyncModeValue', mode);
  // What has waited for a refresh goes out now.
  if (mode === 'AUTO') void hasCalls(true);
}
