/**
 * Writes that the server has refused for good. They are out of the queue, so that the others go on,
 * and stay on the device with all that belongs to them until the user has them sent once more or
 * deletes them.
 */
import { exec } from '../../device/bridge.ts';
import { transact, type Tables } from '../store/database.ts';
import { unseal, type Kept } from './table.ts';

export interface Refused extends Kept {
  /** What the server said, '' when it was never asked. */
  readonly reply: string;
}

type Row = Tables['refused']['value'];

/** Takes a call out of the queue and keeps it here. */
export async function setAside(number: number, reply: string): Promise<void> {
  const sealed = await exec('Vault', 'seal', [reply]);
  await transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const row = await calls.get(number);
    if (!row) return;
    // Should it be sent once more, the server's noes count anew.
    const { noes: _, ...call } = row;
    const { owner } = row;
    const refused = transaction.objectStore('refused');
    await refused.put({ owner, call, reply: sealed, isTold: false }, number);
    await calls.delete(number);
  });
}

/** Puts a call back into the queue, in its old place and under its old number. */
export async function putBack(number: number): Promise<void> {
  await transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const refused = transaction.objectStore('refused');
    const row = await refused.get(number);
    if (!row) return;
    await transaction.objectStore('calls').put(row.call, number);
    await refused.delete(number);
  });
}

export async function deleteRefused(number: number): Promise<void> {
  await transact(['refused'], 'readwrite', (transaction) =>
    transaction.objectStore('refused').delete(number),
  );
}

export async function allRefused(owner: string): Promise<Refused[]> {
  const [numbers, rows] = await transact(['refused'], 'readonly', (transaction) => {
    const refused = transaction.objectStore('refused').index('owner');
    return Promise.all([refused.getAllKeys(owner), refused.getAll(owner)]);
  });
  return Promise.all(rows.map((row, index) => unsealRefused(numbers[index]!, row)));
}

/** Those that the user has not heard of; from now on they have. */
export async function takeUntold(owner: string): Promise<Refused[]> {
  const untold = await transact(['refused'], 'readwrite', async (transaction) => {
    const found: [number, Row][] = [];
    let cursor = await transaction.objectStore('refused').index('owner').openCursor(owner);
    while (cursor) {
      if (!cursor.value.isTold) {
        found.push([cursor.primaryKey, cursor.value]);
        await cursor.update({ ...cursor.value, isTold: true });
      }
      cursor = await cursor.continue();
    }
    return found;
  });
  return Promise.all(untold.map(([number, row]) => unsealRefused(number, row)));
}

async function unsealRefused(number: number, row: Row): Promise<Refused> {
  const [kept, reply = ''] = await Promise.all([
    unseal(number, row.call),
    exec('Vault', 'unseal', [row.reply]),
  ]);
  return { ...kept, reply };
}
