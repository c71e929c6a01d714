/**
 * The server's change codes of stored values. While the server gives the same code for a value, the stored
 * one is current. A code is stored with its value, and removed when the value is changed on this device.
 */
import { VERSION } from '../constants.ts';
import { getMany, transact } from './database.ts';

/**
 * In the order of the keys; undefined where the value has none, or another version of the client stored it.
 */
export async function getChangeCodes(keys: readonly string[]): Promise<(string | undefined)[]> {
  const stored = await transact(['codes'], 'readonly', (transaction) =>
    getMany(transaction.objectStore('codes'), keys),
  );
  return stored.map((text) => (text?.startsWith(OWN) ? text.slice(OWN.length) : undefined));
}

/** Stored with each code, so that a new version of the client loads all data again. */
const OWN = `${VERSION} `;

/** The code as it is stored; an empty one isn't. */
export function keptCode(code: string | undefined): string | undefined {
  return code ? OWN + code : undefined;
}
