/** Encrypts texts with a key that is created on this device and can't be exported. */
import type { Sealed, Vault } from '../../services.ts';
import type { Database } from './database.ts';
import { madeOnce } from './own-values.ts';

export const SECRETS_TABLE = 'secrets';

const ALGORITHM = 'AES-GCM';

export function webVault(database: Database): Vault {
  const key = () =>
    madeOnce(database, 'key', () =>
      crypto.subtle.generateKey({ name: ALGORITHM, length: 256 }, false, ['encrypt', 'decrypt']),
    );

  async function seal(text: string): Promise<Sealed> {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const bytes = new TextEncoder().encode(text);
    return { iv, data: await crypto.subtle.encrypt({ name: ALGORITHM, iv }, await key(), bytes) };
  }

  async function unseal({ iv, data }: Sealed): Promise<string | undefined> {
    const currentKey = await key();
    try {
      const bytes = await crypto.subtle.decrypt({ name: ALGORITHM, iv }, currentKey, data);
      return new TextDecoder().decode(bytes);
    } catch {
      return undefined;
    }
  }

  return {
    seal,
    unseal,
    async getSecret(name) {
      const sealed = await database.transact(
        [SECRETS_TABLE],
        'readonly',
        (transaction) =>
          transaction.objectStore(SECRETS_TABLE).get(name) as Promise<Sealed | undefined>,
      );
      return (sealed && (await unseal(sealed))) ?? '';
    },
    async setSecret(name, text) {
      const sealed = text ? await seal(text) : undefined;
      await database.transact([SECRETS_TABLE], 'readwrite', async (transaction) => {
        const table = transaction.objectStore(SECRETS_TABLE);
        await (sealed ? table.put(sealed, name) : table.delete(name));
      });
    },
  };
}
