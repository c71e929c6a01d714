/**
 * The synchronization mode, AUTO or ON-DEMAND. The server proposes one, and each user can choose the other.
 * The session has the mode that applies, and its listeners hear of a change.
 */
import { hasCalls } from '../../core/queue/queue.ts';
import { setMode, type SyncMode } from '../../core/modes.ts';
import { getPMO } from '../../core/session/session.ts';
import { getKV, onChanged, setKV } from '../../core/store/store.ts';

const key = () => `chkSyncModeValue${getPMO().id}`;

/**
 * Applies the stored choice of the user who has just logged in, and what they choose later in another window.
 */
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
  // Sends what has waited for a refresh.
  if (mode === 'AUTO') void hasCalls(true);
}
