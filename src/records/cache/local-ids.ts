/** What has become of the placeholders under which records were created here. */
import { getPMO } from '../../core/session/session.ts';
import { getKV } from '../../core/store/store.ts';
import { decodeJSON, Stored } from '../../core/store/stored.ts';
import { record, text } from '../../core/text/decode.ts';
import { isPlaceholder } from '../reference.ts';

/** By placeholder: the id that the server has given the record since. */
export const changedLocalIds = new Stored<Readonly<Record<string, string>>>(
  () => `changedLocalIds${getPMO().id}`,
  (json) => record(json) as Record<string, string>,
  {},
);

/** Asks the store itself: news that another window has heard of the number take a moment. */
export async function currentId(id: string): Promise<string> {
  if (!isPlaceholder(id)) return id;
  return text(record(decodeJSON(await getKV(changedLocalIds.key)))[id]) || id;
}
