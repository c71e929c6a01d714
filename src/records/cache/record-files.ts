/** The files that stored records bring along: they are named beside them, and found without reading a record. */
import { getKVs, storedKeys } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { list, record } from '../../core/text/decode.ts';

const DOCUMENTS = '_documents';

/** Where the files are named that a stored record, or a part of one, brings along. */
export const documentsKey = (key: string) => key + DOCUMENTS;
export const isDocumentsKey = (key: string) => key.endsWith(DOCUMENTS);

export async function filesUnder(keys: readonly string[]): Promise<readonly unknown[]> {
  const kept = await getKVs(keys);
  return kept.flatMap((text) => list(record(decodeJSON(text))['documents'], (file) => file));
}

/** The files that all records on this device name, in parts, whatever list or search brought them. */
export async function* filesOfAll(): AsyncGenerator<readonly unknown[]> {
  for await (const keys of storedKeys()) {
    yield await filesUnder(keys.filter(isDocumentsKey));
  }
}
