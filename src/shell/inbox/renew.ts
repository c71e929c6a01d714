/**
 * The user's tasks and messages are read anew whenever they look at them, in both sync modes: no
 * refresh brings them. While changes wait to be sent, and when the server can't be had, the lists stay.
 */
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { LoadFailure, wasEnded } from '../../sync/engine/failure.ts';
import { startRun } from '../../sync/engine/run.ts';
import type { Loader } from '../../sync/modules.ts';

export async function renew(load: Loader): Promise<void> {
  if (await hasCallsInstant()) return;
  try {
    await startRun('screen', load);
  } catch (error) {
    if (!(error instanceof LoadFailure) && !wasEnded(error)) throw error;
  }
}
