/** Translates the records of one kind to and from the texts under which they are stored. */
import { keysUnder } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { list, record } from '../../core/text/decode.ts';
import type { Editable } from '../save.ts';
import type { Kind } from './kind.ts';
import { documentsKey } from './record-files.ts';

export type RecordTexts<T extends Editable> = ReturnType<typeof recordTexts<T>>;

export function recordTexts<T extends Editable>(
  kind: Pick<Kind<T, Editable>, 'key' | 'decode' | 'documentsOf'>,
) {
  function keysOf(id: string): readonly string[] {
    return [kind.key(id), documentsKey(kind.key(id))];
  }

  /** For each record, the keys of its list of files and of its parts. */
  const keysBeside = (ids: readonly string[]) => keysUnder(ids.map((id) => `${kind.key(id)}_`));

  /** The record decoded last: while it is open, it is read again and again. */
  let latest: { readonly reply: string | undefined; readonly decoded: T | undefined } | undefined;

  function decode(reply: string | undefined): T | undefined {
    if (!latest || latest.reply !== reply) {
      const [decoded] = list(record(decodeJSON(reply))['data'], kind.decode);
      // A record without an id couldn't be changed: it counts as absent.
      const hasNoId = Number(decoded?.serviceRequestId) === 0;
      latest = { reply, decoded: hasNoId ? undefined : decoded };
    }
    return latest.decoded;
  }

  const encode = (one: T) =>
    JSON.stringify({ success: true, hashcode: '', listSize: 1, data: [one] });

  /** Undefined without files: then nothing is stored, and thousands of records have none. */
  function encodeDocuments(of: T): string | undefined {
    const documents = kind.documentsOf(of);
    const { serviceRequestId } = of;
    return documents.length > 0 ? JSON.stringify({ serviceRequestId, documents }) : undefined;
  }

  return { keysOf, keysBeside, decode, encode, encodeDocuments };
}
