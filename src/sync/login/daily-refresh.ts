/**
 * Keeps the reference data of a client that stays open for weeks less than a day old: whoever comes
 * back to it finds them renewed behind the menu, after a silent log-in.
 */
import { CONST } from '../../core/constants.ts';
import { sessionLives } from '../../core/queue/access.ts';
import { isRecent } from '../../core/recent.ts';
import { onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { getKV, update } from '../../core/store/store.ts';
import { integer } from '../../core/text/decode.ts';
import { onReturn } from '../../kit/return.ts';
import { quietly } from '../engine/failure.ts';
import { isLoading } from '../engine/run.ts';
import { lastLoadKey, loadInBackground } from './load-everything.ts';

/** `logIn` answers whether the server has let the user in. */
export function refreshDaily(signal: AbortSignal, logIn: () => Promise<boolean>): void {
  const key = lastLoadKey(getPMO().id);

  async function refresh(): Promise<void> {
    if (!isDue(await getKV(key))) return;
    // The log-in has a door of its own, which may be closed while the server works.
    const isIn = (await logIn()) || (await sessionLives());
    if (isIn && !isLoading() && (await begin())) await loadInBackground();
  }

  /** False when another window was faster. */
  async function begin(): Promise<boolean> {
    let isFirst = false;
    await update(key, (last) => {
      isFirst = isDue(last);
      return isFirst ? String(Date.now()) : last;
    });
    return isFirst;
  }

  const look = () => void quietly(refresh());
  onReturn(look, signal);
  // A phone that has just woken finds its network a moment later.
  onOnline((online) => online && look(), signal);
}

const isDue = (last: string | undefined) => !isRecent(integer(last), CONST.ONE_DAY);
