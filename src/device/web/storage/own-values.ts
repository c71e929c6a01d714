/** Values that the device layer creates once and stores for itself, such as its encryption key. */
import { OWN_TABLE, type Database } from './database.ts';

/**
 * By connection, then by name: each is read once, since all writes wait for whoever reads this table. If the database
 * was cleared, it is opened again, and they are created anew.
 */
const known = new WeakMap<object, Map<string, Promise<unknown>>>();

/** Returns the stored value, or creates it. */
export async function madeOnce<T>(
  database: Database,
  name: string,
  make: () => T | Promise<T>,
): Promise<T> {
  const connection = await database.connection();
  const values = known.get(connection) ?? new Map<string, Promise<unknown>>();
  known.set(connection, values);
  let value = values.get(name) as Promise<T> | undefined;
  if (!value) {
    value = readOrMake(database, name, make);
    values.set(name, value);
    value.catch(() => values.delete(name));
  }
  return value;
}

/** If two windows create a value at the same time, both get the first one's. */
async function readOrMake<T>(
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
