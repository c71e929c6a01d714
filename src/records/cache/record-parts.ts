/**
 * Parts of a record that are stored under keys of their own, each with its change code and its files, such
 * as the questions of an inspection's sections. They are removed together with their record.
 */
import type { Fields } from '../../core/text/decode.ts';
import { getKV, type StoreOps } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { documentsKey } from './record-files.ts';

interface Kind<P> {
  /** Where the record is stored. */
  readonly key: (id: string) => string;
  readonly decode: (json: unknown) => P;
  readonly documentsOf: (part: P) => readonly Fields[];
}

export function recordParts<P extends object>({ key, decode, documentsOf }: Kind<P>) {
  const keyOf = (id: string, part: string) => `${key(id)}_${part}`;
  const fromText = (kept: string | undefined) => (kept ? decode(decodeJSON(kept)) : undefined);

  function files(part: P | undefined): string | undefined {
    const documents = part ? documentsOf(part) : [];
    return documents.length > 0 ? JSON.stringify({ documents }) : undefined;
  }

  return {
    key: keyOf,
    /** Undefined if the device doesn't have it. */
    async read(id: string, part: string): Promise<P | undefined> {
      return fromText(await getKV(keyOf(id, part)));
    },
    /** The operations that change a stored part; one that the device no longer has isn't stored again. */
    change(id: string, part: string, change: (stored: P) => P): StoreOps {
      let changed: P | undefined;
      return [
        [
          keyOf(id, part),
          (kept) => {
            const stored = fromText(kept);
            changed = stored && change(stored);
            return changed && JSON.stringify(changed);
          },
        ],
        [documentsKey(keyOf(id, part)), () => files(changed)],
      ];
    },
    /** The operations that store a part that was read from the server. */
    keep(id: string, part: string, reply: string, code: string): StoreOps {
      return [
        [keyOf(id, part), reply, code],
        [documentsKey(keyOf(id, part)), () => files(fromText(reply))],
      ];
    },
  };
}
