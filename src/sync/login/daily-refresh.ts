/**
 * Renews the reference data once a day, for clients that stay open for weeks. It happens in the background
 * when the user comes back to the client, after a silent log-in.
 */
import { CONST } from '../../core/constants.ts';
import { sessionLives } from '../../core/queue/access.ts';
import { isRecent } from '../../core/recent.ts';
import { onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { getKV, update } from '../../core/store/store.ts';
import { integer } from '../../core/text/decode.ts';
import { onForeground } from '../../kit/foreground.ts';
import { quietly } from '../engine/failure.ts';
import { isLoading } from '../engine/run.ts';
import { lastLoadKey, loadInBackground } from './load-everything.ts';

/** `logIn` resolves to whether the server has accepted the log-in. */
export function refreshDaily(signal: AbortSignal, logIn: () => Promise<boolean>): void {
  const key = lastLoadKey(getPMO().id);

  async function refresh(): Promise<void> {
    if (!isDue(await getKV(key))) return;
    // The log-in may be out of order while the server still accepts the old session.
    const isIn = (await logIn()) || (await sessionLives());
    if (isIn && !isLoading() && (await begin())) await loadInBackground();
  }

  /** False if another window has begun the refresh already. */
  async function begin(): Promise<boolean> {
    let isFirst = false;
    await update(key, (last) => {
      isFirst = isDue(last);
      return isFirst ? String(Date.now()) : last;
    });
    return isFirst;
  }

  const look = () => void quietly(refresh());
  onForeground(look, signal);
  // A phone that has just woken up is online only a moment later.
  onOnline((online) => online && look(), signal);
}

const isDue = (last: string | undefined) => !isRecent(integer(last), CONST.ONE_DAY);
