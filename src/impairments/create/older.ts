/**
 * What an older version has left of a new impairment: it kept in another way when the user began, before
 * which nothing is planned, and whom they had told.
 */
import { tryStore } from '../../core/store/try-store.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { id, list, record } from '../../core/text/decode.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { CREATING } from './entered.ts';

/** To be done before the draft is opened. */
export async function renewOlderDraft(draftKey: string): Promise<void> {
  const key = storeKeyOf(draftKey);
  const { begunAt: at, notified, ...entered } = record(decodeJSON(await getKV(key)));
  if (at === undefined) return;
  const notices = list(notified, (one) => ({ id: id(one), of: CREATING.of, at }));
  await tryStore(setKV(key, JSON.stringify({ ...entered, at, notified: notices })));
}
