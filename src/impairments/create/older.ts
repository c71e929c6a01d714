/**
 * Converts the draft of an earlier release, which stored the time of opening and the notified contacts in
 * another form.
 */
import { tryStore } from '../../core/store/try-store.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { id, list, record } from '../../core/text/decode.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { CREATING } from './entered.ts';

/** Call it before the draft is opened. */
export async function convertOlderDraft(draftKey: string): Promise<void> {
  const key = storeKeyOf(draftKey);
  const { begunAt: at, notified, ...entered } = record(decodeJSON(await getKV(key)));
  if (at === undefined) return;
  const notices = list(notified, (one) => ({ id: id(one), of: CREATING.of, at }));
  await tryStore(setKV(key, JSON.stringify({ ...entered, at, notified: notices })));
}
