/** Files kept in the database, as bytes: private windows of some browsers refuse to keep Blobs. */
import type { Files } from '../../services.ts';
import type { Database } from './database.ts';

export const FILES_TABLE = 'files';

interface KeptFile {
  readonly name: string;
  readonly type: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export function webFiles(database: Database): Files {
  return {
    async write(name, bytes, type) {
      // Cameras give every photo the same name: each file gets an address of its own.
      const address = `qordata/${crypto.randomUUID()}_${name}`;
      const file: KeptFile = { name, type, bytes };
      await database.transact([FILES_TABLE], 'readwrite', (transaction) =>
        transaction.objectStore(FILES_TABLE).put(file, address),
      );
      return address;
    },
    async read(address) {
      const file = await database.transact(
        [FILES_TABLE],
        'readonly',
        (transaction) =>
          transaction.objectStore(FILES_TABLE).get(address) as Promise<KeptFile | undefined>,
      );
      return file && new File([file.bytes], file.name, { type: file.type });
    },
    async remove(address) {
      await database.transact([FILES_TABLE], 'readwrite', (transaction) =>
        transaction.objectStore(FILES_TABLE).delete(address),
      );
    },
  };
}
