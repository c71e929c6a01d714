/** The server's ids of records that were created on this device under a placeholder. */
import { getPMO } from '../../core/session/session.ts';
import { getKV } from '../../core/store/store.ts';
import { decodeJSON, Stored } from '../../core/store/stored.ts';
import { record, text } from '../../core/text/decode.ts';
import { isPlaceholder } from '../reference.ts';

/** By placeholder: the id that the server has assigned. */
export const serverIds = new Stored<Readonly<Record<string, string>>>(
  () => `changedLocalIds${getPMO().id}`,
  (json) => record(json) as Record<string, string>,
  {},
);

/** Reads the store itself: a copy in memory may lack an id that another window has just stored. */
export async function currentId(id: string): Promise<string> {
  if (!isPlaceholder(id)) return id;
  return text(record(decodeJSON(await getKV(serverIds.key)))[id]) || id;
}
