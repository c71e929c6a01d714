/** The files of stored records. They are listed under keys of their own, so that no record has to be read. */
import { getKVs, storedKeys } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { list, record } from '../../core/text/decode.ts';

const DOCUMENTS = '_documents';

/** The key that lists the files of a stored record, or of a part of one. */
export const documentsKey = (key: string) => key + DOCUMENTS;
export const isDocumentsKey = (key: string) => key.endsWith(DOCUMENTS);

export async function filesUnder(keys: readonly string[]): Promise<readonly unknown[]> {
  const kept = await getKVs(keys);
  return kept.flatMap((text) => list(record(decodeJSON(text))['documents'], (file) => file));
}

/** The files of all records on this device, in batches, whether or not a record is in a list. */
export async function* filesOfAll(): AsyncGenerator<readonly unknown[]> {
  for await (const keys of storedKeys()) {
    yield await filesUnder(keys.filter(isDocumentsKey));
  }
}
