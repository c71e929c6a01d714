/**
 * The codes of one kind, and what each stands for. Changes made on this device are stored beside the server's
 * list, so that a new code doesn't write the whole list again.
 */
import type { Group } from '../../core/reads/reads.ts';
import { getReadReq } from '../../core/requests/builders.ts';
import type { StoreOp } from '../../core/store/store.ts';
import { readTogether, Stored } from '../../core/store/stored.ts';
import { list, record, text } from '../../core/text/decode.ts';
import { readRawList } from '../../sync/engine/empty-lists.ts';
import type { Run } from '../../sync/engine/run.ts';

interface Coded {
  /** The text that a scan reads. */
  readonly qrCode: string;
}

interface Change<E> {
  readonly code: string;
  /** Undefined if the code was removed. */
  readonly entry: E | undefined;
}

interface CodeSource<E extends Coded> {
  readonly key: () => string;
  readonly decode: (row: unknown) => E;
  /**
   * The key of the record that a code stands for. If the server has refused to create that, its list lacks
   * the code, which is kept here then.
   */
  readonly recordKey?: (entry: E) => string;
  readonly subTT: string;
  /** Shown while the codes are loaded. */
  readonly doing: string;
  /** Names the codes to the user if they can't be loaded. */
  readonly subject: string;
}

export function codeList<E extends Coded>({
  key,
  decode,
  recordKey,
  subTT,
  doing,
  subject,
}: CodeSource<E>) {
  const codes = new Stored<ReadonlyMap<string, E>>(
    key,
    (json) => {
      const entries = list(record(json)['qrData'], decode);
      // If a code is listed twice, the first one counts.
      return new Map(entries.toReversed().map((entry) => [entry.qrCode, entry]));
    },
    new Map(),
  );
  const localChanges = new Stored<readonly Change<E>[]>(
    () => `${key()}_since`,
    (json) =>
      list(json, (change) => {
        const { code, entry } = record(change);
        return { code: text(code), entry: entry === undefined ? undefined : decode(entry) };
      }),
    [],
  );

  /** All entries by their codes. */
  async function all(): Promise<ReadonlyMap<string, E>> {
    const [sent, changes] = await readTogether(codes, localChanges);
    if (changes.length === 0) return sent;
    const current = new Map(sent);
    for (const { code, entry } of changes) {
      if (entry) current.set(code, entry);
      else current.delete(code);
    }
    return current;
  }

  /** The entry of a code, which may be typed without its capitals. `qrCode` has the code as it is listed. */
  async function find(code: string): Promise<E | undefined> {
    const entries = await all();
    const typed = code.toLowerCase();
    return (
      entries.get(code) ??
      [...entries.values()].find(({ qrCode }) => qrCode.toLowerCase() === typed)
    );
  }

  function change(code: string, entry?: E): StoreOp {
    return localChanges.updateOp((changes) => [
      ...changes.filter((other) => other.code !== code),
      { code, entry },
    ]);
  }

  return {
    get key(): string {
      return codes.key;
    },
    /** The store keys to watch for changes of the codes. */
    get keys(): readonly string[] {
      return [codes.key, localChanges.key];
    },
    all,
    find,
    /** The operation that assigns a code. */
    put: (entry: E): StoreOp => change(entry.qrCode, entry),
    /** The operation that removes a code. */
    remove: (code: string): StoreOp => change(code),

    async load(run: Run): Promise<void> {
      run.progress(doing);
      const request = getReadReq({ qorBT: 'OB', json: 'T', subTT });
      const source = { key: codes.key, request, subject, rowsIn: 'qrData', idName: 'qrCode' };
      const sent = await readRawList(run, source);
      if (!sent) return;
      const keep: Group = (isNewer) => {
        const isOnlyHere = ({ entry }: Change<E>) =>
          Boolean(entry && recordKey && isNewer(recordKey(entry), 'own'));
        const removeSent = localChanges.updateOp((changes) => changes.filter(isOnlyHere));
        return [[codes.key, sent.text], ...(isNewer(localChanges.key) ? [] : [removeSent])];
      };
      await run.store(keep);
    },
  };
}
