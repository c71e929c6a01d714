/**
 * Keeps texts that only this device can read. The key can't be exported: it is made at the first
 * use and stays in the database.
 */
import type { Sealed, Vault } from '../services.ts';
import type { Database } from './database.ts';

export const VAULT_TABLES = { keys: {}, secrets: {} } as const;

const KEY = 'vault';
const ALGORITHM = 'AES-GCM';

export function webVault(database: Database): Vault {
  // By connection: after the system has wiped the database, its key is another one.
  const keys = new WeakMap<object, Promise<CryptoKey>>();

  async function key(): Promise<CryptoKey> {
    const connection = await database.connection();
    let held = keys.get(connection);
    if (!held) {
      held = firstKey();
      keys.set(connection, held);
      held.catch(() => keys.delete(connection));
    }
    return held;
  }

  async function firstKey(): Promise<CryptoKey> {
    const kept = await database.transact(['keys'], 'readonly', (transaction) =>
      transaction.objectStore('keys').get(KEY),
    );
    if (kept) return kept as CryptoKey;
    const made = await crypto.subtle.generateKey({ name: ALGORITHM, length: 256 }, false, [
      'encrypt',
      'decrypt',
    ]);
    // Another window may have kept its key meanwhile: the first one counts.
    return database.transact(['keys'], 'readwrite', async (transaction) => {
      const keysTable = transaction.objectStore('keys');
      const first = (await keysTable.get(KEY)) as CryptoKey | undefined;
      if (first) return first;
      await keysTable.put!(made, KEY);
      return made;
    });
  }

  async function seal(text: string): Promise<Sealed> {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const bytes = new TextEncoder().encode(text);
    return { iv, data: await crypto.subtle.encrypt({ name: ALGORITHM, iv }, await key(), bytes) };
  }

  async function unseal({ iv, data }: Sealed): Promise<string> {
    const bytes = await crypto.subtle.decrypt({ name: ALGORITHM, iv }, await key(), data);
    return new TextDecoder().decode(bytes);
  }

  return {
    seal,
    unseal,
    async getSecret(name) {
      const sealed = await database.transact(['secrets'], 'readonly', (transaction) =>
        transaction.objectStore('secrets').get(name),
      );
      return sealed ? unseal(sealed as Sealed) : '';
    },
    async setSecret(name, text) {
      const sealed = text ? await seal(text) : undefined;
      await database.transact(['secrets'], 'readwrite', async (transaction) => {
        const secrets = transaction.objectStore('secrets');
        await (sealed ? secrets.put!(sealed, name) : secrets.delete!(name));
      });
    },
  };
}
