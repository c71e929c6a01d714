/**
 * The server's change codes of stored values. A code says that the server still has what is stored
 * here: it is kept with the value that came with it, and goes with any other change of that value.
 */
import { VERSION } from '../constants.ts';
import { getMany, transact } from './database.ts';

/** In the order of the keys; undefined where the value has none, or another version of the client stored it. */
export async function getChangeCodes(keys: readonly string[]): Promise<(string | undefined)[]> {
  const kept = await transact(['codes'], 'readonly', (transaction) =>
    getMany(transaction.objectStore('codes'), keys),
  );
  return kept.map((text) => (text?.startsWith(OWN) ? text.slice(OWN.length) : undefined));
}

/** A new version reads anew what the last has stored. */
const OWN = `${VERSION} `;

/** How a code is kept; an empty one isn't. */
export function keptCode(code: string | undefined): string | undefined {
  return code ? OWN + code : undefined;
}
