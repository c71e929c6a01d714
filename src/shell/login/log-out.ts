/** The log-out that the user asks for. It sends what can be sent first, and tells them what can't. */
import { agrees } from '../../kit/dialogs.ts';
import { CONST } from '../../core/constants.ts';
import { logError } from '../../core/errors.ts';
import { modes } from '../../core/modes.ts';
import { sendQuickly } from '../../core/queue/queue.ts';
import { getIsOnline, isOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { sayNotDone } from '../../kit/news.ts';
import { beginWait } from '../../kit/turns.ts';
import { countUnsent } from '../../sync/counters.ts';
import { pause } from '../../sync/engine/pause.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { isClockRunning } from '../../timer/keep-time.ts';
import { tellAllRefusals } from '../refusals.ts';
import { sayKept } from '../unsent.ts';
import { logOut } from './coming-and-going.ts';

const PATIENCE = CONST.TEN_SECONDS;

/** Who turns to another page meanwhile, to the scanner or to a refresh, stays logged in. */
export async function askToLogOut(): Promise<void> {
  const { signal: turned } = beginWait();
  const sent = Promise.all([sendQuickly().catch(logError), getIsOnline()]);
  // A slow network must not hold the user here.
  await quietly(Promise.race([sent, pause(PATIENCE, turned)]));
  if (!turned.aborted) await tellAllRefusals();
  if (turned.aborted) return sayNotDone('You are still logged in');
  // The log-out ends offline mode, so only a missing network keeps the user from logging in again.
  const staysOut = !isOnline() && !modes.emulatedOffline;
  const warnings = [
    ...sayKept(await countUnsent()),
    ...(staysOut ? [STRINGS.LOG_OUT_OFFLINE] : []),
    ...(isClockRunning() ? [STRINGS.CLOCK_WILL_PAUSED] : []),
  ];
  if (warnings.length > 0) {
    if (!(await agrees(warnings.join('\n')))) return;
  }
  await logOut();
}
