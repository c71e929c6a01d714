/**
 * Removes drafts whose record is no longer on the device. They are kept for a while, since the record may
 * come back. Then they are deleted together with their photos, which nobody could open any more.
 */
import { CONST } from '../core/constants.ts';
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit, getKVs, hasKV, keysUnder, remove } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { record } from '../core/text/decode.ts';
import { device } from '../device/bridge.ts';
import { photosIn, storeKeyOf } from '../kit/drafts.ts';
import { currentId } from './cache/server-ids.ts';
import { isPlaceholder } from './reference.ts';
import { allScreens } from './screens.ts';

const KEPT_FOR = 90 * CONST.ONE_DAY;

/** By the key of a draft: since when its record is known to be gone. */
const leftoverSince = new Stored<Readonly<Record<string, number>>>(
  () => `leftoverDrafts${getPMO().id}`,
  (json) => record(json) as Record<string, number>,
  {},
);

export async function removeLeftoverDrafts(): Promise<void> {
  const since = await leftoverSince.read();
  const now = Date.now();
  const drafts = (await findLeftoverDrafts()).map((key) => [key, since[key] ?? now] as const);
  const leftovers = Object.fromEntries(drafts);
  const old = Object.keys(leftovers).filter((key) => now - leftovers[key]! > KEPT_FOR);
  await device.files.remove(...photosIn(await getKVs(old)));
  for (const key of old) delete leftovers[key];
  const isSame = JSON.stringify(leftovers) === JSON.stringify(since);
  if (!isSame) await tryStore(commit([...remove(old), leftoverSince.updateOp(() => leftovers)]));
}

async function findLeftoverDrafts(): Promise<readonly string[]> {
  const leftovers: string[] = [];
  for (const [name, screen] of allScreens()) {
    const beginning = storeKeyOf(`${name}_`);
    const [drafts = []] = await keysUnder([beginning]);
    for (const draft of drafts) {
      const [id = ''] = draft.slice(beginning.length).split('_');
      // The key of a new record's draft has no id.
      const isOfRecord = isPlaceholder(id) || Number(id) > 0;
      if (isOfRecord && !(await hasKV(await screen.key(await currentId(id)))))
        leftovers.push(draft);
    }
  }
  return leftovers;
}
