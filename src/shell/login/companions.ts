import { keepAsking } from '../../core/keep-asking.ts';
import { hasCalls } from '../../core/queue/queue.ts';
import { showUnsent } from '../unsent.ts';
import { showCounts } from '../inbox/counts.ts';
import { tellRefusals } from '../refusals.ts';
import { followMoves } from '../../records/follow-moves.ts';
import { tellAgain } from '../../records/tell-again.ts';
import { keepOwnLists } from '../../sync/login/own-lists.ts';
import { refreshDaily } from '../../sync/login/daily-refresh.ts';
import { keepSubscribed } from '../notifications/subscription.ts';
import { keepFilesAtHand } from '../../photos/register.ts';
import { bringBuildings } from '../../buildings/missing.ts';
import { identifyUser } from '../analytics.ts';

/**
 * What accompanies a user from the main menu on. Each ends with the signal, and leaves nothing of
 * theirs behind; `logIn` answers whether the server has let them in once more.
 */
export const COMPANIONS: readonly ((
  signal: AbortSignal,
  logIn: () => Promise<boolean>,
) => unknown)[] = [
  (signal) => keepAsking(() => hasCalls(true), signal),
  showUnsent,
  showCounts,
  tellRefusals,
  followMoves,
  tellAgain,
  keepOwnLists,
  refreshDaily,
  keepSubscribed,
  keepFilesAtHand,
  bringBuildings,
  identifyUser,
];
