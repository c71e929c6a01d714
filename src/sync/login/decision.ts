/** Decides after a log-in which data are loaded, and whether the user has to wait for them. */
import { nalert } from '../../kit/dialogs.ts';
import { VERSION } from '../../core/constants.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { getKV } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { lazyModulesLoaded } from '../../kit/lazy-modules.ts';
import { transition } from '../../kit/pages.ts';
import { idsOf } from '../modules.ts';
import { openNetwork } from '../on-demand/mode.ts';
import {
  loadInBackground,
  versionKey,
  type SilentKind,
  type WatchedKind,
} from './load-everything.ts';
import { renewOwnLists } from './own-lists.ts';

/**
 * Loads the user's data. Resolves to whether they may enter the main menu: at once if their data are on the
 * device, which are then renewed in the background; otherwise when the loading page is done. False if they
 * stay at the log-in page.
 */
export async function smartLoadFromLogin(kind: WatchedKind | SilentKind): Promise<boolean> {
  if (isWatched(kind)) return openNetwork(() => watch(kind));
  const here = stay();
  // The user's own work comes first.
  void renewOwnLists().finally(() => here.aborted || loadInBackground(kind));
  return true;
}

/** Whether the user has to wait for this load. */
export function isWatched(kind: WatchedKind | SilentKind): kind is WatchedKind {
  return kind === 'first' || kind === 'resync';
}

/** Loads on the loading page. False if the user left it, or the load failed. */
async function watch(kind: WatchedKind): Promise<boolean> {
  if (kind === 'resync' && !(await getIsOnline(true))) {
    await nalert(STRINGS.MUST_ONLINE_UPGRADE);
    return false;
  }
  return new Promise((resolve, reject) => {
    transition('pageLoading', { kind, leave: resolve }).catch(reject);
  });
}

/** Which kind of load the current user needs. */
export async function neededLoad(): Promise<WatchedKind | SilentKind> {
  const version = await getKV(versionKey(getPMO().id));
  // The client updates itself, perhaps before a day in a basement: nobody has to wait for that.
  if (version) return version === VERSION ? 'background' : 'upgrade';
  await lazyModulesLoaded();
  // A first load stores the buildings last: if they are here, it was completed.
  return (await idsOf('buildings')).length > 0 ? 'resync' : 'first';
}
