/** Values that the device layer creates once and stores for itself, such as its encryption key. */
import { OWN_TABLE, type Database } from './database.ts';

/**
 * Returns the stored value, or creates it. If two windows do so at the same time, both get the first one's.
 */
export async function madeOnce<T>(
  database: Database,
  name: string,
  make: () => T | Promise<T>,
): Promise<T> {
  const stored = await database.transact(
    [OWN_TABLE],
    'readonly',
    (transaction) => transaction.objectStore(OWN_TABLE).get(name) as Promise<T | undefined>,
  );
  if (stored !== undefined) return stored;
  const created = await make();
  return database.transact([OWN_TABLE], 'readwrite', async (transaction) => {
    const table = transaction.objectStore(OWN_TABLE);
    const first = (await table.get(name)) as T | undefined;
    if (first === undefined) await table.put(created, name);
    return first ?? created;
  });
}
