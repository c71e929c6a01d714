/** What a user who has just logged in sees and what is loaded for them. */
import { nalert } from '../../core/strings/alerts.ts';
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
 * Brings what the user needs to the device. Answers whether they may enter the main menu: at once when
 * their data is there, which then renews itself silently; otherwise once the loading page has loaded it
 * and they went on. False when they stay at the login page.
 */
export async function smartLoadFromLogin(kind: WatchedKind | SilentKind): Promise<boolean> {
  if (isWatched(kind)) return openNetwork(() => watch(kind));
  const here = stay();
  // What they work on today comes first.
  void renewOwnLists().finally(() => here.aborted || loadInBackground(kind));
  return true;
}

/** Whether the user has to wait for this load. */
export function isWatched(kind: WatchedKind | SilentKind): kind is WatchedKind {
  return kind === 'first' || kind === 'resync';
}

/** Loads on a page of its own; false when the user left it, or the load failed. */
async function watch(kind: WatchedKind): Promise<boolean> {
  if (kind === 'resync' && !(await getIsOnline(true))) {
    await nalert(STRINGS.MUST_ONLINE_UPGRADE);
    return false;
  }
  return new Promise((resolve, reject) => {
    transition('pageLoading', { kind, leave: resolve }).catch(reject);
  });
}

/** What the user of the held session lacks. */
export async function neededLoad(): Promise<WatchedKind | SilentKind> {
  const version = await getKV(versionKey(getPMO().id));
  // A new version comes by itself, perhaps before a day in a basement: it keeps nobody out.
  if (version) return version === VERSION ? 'background' : 'upgrade';
  await lazyModulesLoaded();
  // Their names come last of all that a first load brings.
  return (await idsOf('buildings')).length > 0 ? 'resync' : 'first';
}
