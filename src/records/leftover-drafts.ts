/**
 * What was typed for a record and not saved stays while the record is on the device, and for a while after:
 * it may come back. Then it goes, with the photo that was chosen for it: nobody can reach them.
 */
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { commit, getKVs, hasKV, keysUnder, remove } from '../core/store/store.ts';
import { decodeJSON, Stored } from '../core/store/stored.ts';
import { record, text } from '../core/text/decode.ts';
import { exec } from '../device/bridge.ts';
import { storeKeyOf } from '../kit/drafts.ts';
import { currentId } from './cache/local-ids.ts';
import { isPlaceholder } from './reference.ts';
import { allScreens } from './screens.ts';

/** In milliseconds. */
const STAYS_FOR = 90 * 24 * 60 * 60 * 1000;

/** By the key of a draft: since when its record is known to be gone. */
const leftSince = new Stored<Readonly<Record<string, number>>>(
  () => `leftDrafts${getPMO().id}`,
  (json) => record(json) as Record<string, number>,
  {},
);

export async function removeLeftoverDrafts(): Promise<void> {
  const since = await leftSince.read();
  const now = Date.now();
  const left = Object.fromEntries((await findLeft()).map((key) => [key, since[key] ?? now]));
  const old = Object.keys(left).filter((key) => now - left[key]! > STAYS_FOR);
  for (const draft of await getKVs(old)) {
    const photo = text(record(decodeJSON(draft))['address']);
    if (photo) await exec('Files', 'remove', [photo]);
  }
  for (const key of old) delete left[key];
  const isSame = JSON.stringify(left) === JSON.stringify(since);
  if (!isSame) await tryStore(commit([...remove(old), leftSince.updateOp(() => left)]));
}

/** The drafts whose records are not on the device. */
async function findLeft(): Promise<readonly string[]> {
  const left: string[] = [];
  for (const [name, keyOf] of allScreens()) {
    const beginning = storeKeyOf(`${name}_`);
    const [drafts = []] = await keysUnder([beginning]);
    for (const draft of drafts) {
      const [id = ''] = draft.slice(beginning.length).split('_');
      // What is typed for a new record names none.
      const isOfRecord = isPlaceholder(id) || Number(id) > 0;
      if (isOfRecord && !(await hasKV(await keyOf(await currentId(id))))) left.push(draft);
    }
  }
  return left;
}
