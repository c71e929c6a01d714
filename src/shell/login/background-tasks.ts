import { pollUntilAborted } from '../../core/poll-until-aborted.ts';
import { hasCalls, hasCallsInstant, refuseLostCalls } from '../../core/queue/queue.ts';
import { showUnsent } from '../unsent.ts';
import { showCounts } from '../inbox/counts.ts';
import { tellRefusals } from '../refusals.ts';
import { rollBack } from '../../records/roll-back.ts';
import { repairLostUpdates } from '../../records/repair-lost-updates.ts';
import { keepOwnLists } from '../../sync/login/own-lists.ts';
import { refreshDaily } from '../../sync/login/daily-refresh.ts';
import { keepSubscribed } from '../notifications/subscription.ts';
import { tellHeldUp } from '../../photos/held-up.ts';
import { keepFilesAtHand } from '../../photos/register.ts';
import { loadMissingBuildings } from '../../buildings/missing.ts';
import { identifyUser } from '../analytics.ts';

/**
 * Tasks that run while a user is logged in, from the main menu on. Each stops when the signal ends, and
 * cleans up what the next user must not find. `logIn` logs in again, and answers whether the server has
 * accepted it.
 */
export const BACKGROUND_TASKS: readonly ((
  signal: AbortSignal,
  logIn: () => Promise<boolean>,
) => unknown)[] = [
  (signal) => pollUntilAborted(() => hasCalls(), signal),
  // Photos go along with changes, and by themselves if there are none: they may take minutes.
  (signal) => pollUntilAborted(async () => (await hasCallsInstant()) || hasCalls(true), signal),
  showUnsent,
  showCounts,
  refuseLostCalls,
  tellRefusals,
  tellHeldUp,
  rollBack,
  repairLostUpdates,
  keepOwnLists,
  refreshDaily,
  keepSubscribed,
  keepFilesAtHand,
  loadMissingBuildings,
  identifyUser,
];
