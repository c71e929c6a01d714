/**
 * The user's tasks and messages are read anew whenever they look at them, in both sync modes: no
 * refresh brings them. While changes wait to be sent, and when the server can't be had, the lists stay.
 */
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { wasEnded } from '../../sync/engine/failure.ts';
import { startRun } from '../../sync/engine/run.ts';
import type { Loader } from '../../sync/modules.ts';

export async function renew(load: Loader): Promise<void> {
  if (await hasCallsInstant()) return;
  try {
    await startRun('list', load);
  } catch (error) {
    if (!(error instanceof RequestFailure) && !wasEnded(error)) throw error;
  }
}
