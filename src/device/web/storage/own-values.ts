/** What the device layer makes once and keeps for itself. */
import type { Database } from './database.ts';

export const OWN_TABLE = 'device';

/** The kept value. When two windows start at once for the first time, the first one's counts for both. */
export async function madeOnce<T>(
  database: Database,
  name: string,
  make: () => T | Promise<T>,
): Promise<T> {
  const kept = await database.transact(
    [OWN_TABLE],
    'readonly',
    (transaction) => transaction.objectStore(OWN_TABLE).get(name) as Promise<T | undefined>,
  );
  if (kept !== undefined) return kept;
  const made = await make();
  return database.transact([OWN_TABLE], 'readwrite', async (transaction) => {
    const table = transaction.objectStore(OWN_TABLE);
    const first = (await table.get(name)) as T | undefined;
    if (first === undefined) await table.put(made, name);
    return first ?? made;
  });
}
