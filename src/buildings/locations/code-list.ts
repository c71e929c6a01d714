/**
 * What the codes of one kind stand for, as the server lists them. What has changed here since lies
 * beside that list, so that a scan or a new code touches only what it needs.
 */
import type { Group } from '../../core/reads/reads.ts';
import { getReadReq } from '../../core/requests/builders.ts';
import type { StoreOp } from '../../core/store/store.ts';
import { readTogether, Stored } from '../../core/store/stored.ts';
import { list, record, text } from '../../core/text/decode.ts';
import { readRawList } from '../../sync/engine/empty-lists.ts';
import type { Run } from '../../sync/engine/run.ts';

interface Coded {
  /** What a scan of it reads. */
  readonly qrCode: string;
}

interface Change<E> {
  readonly code: string;
  /** Undefined once it stands for nothing. */
  readonly entry: E | undefined;
}

interface CodeSource<E extends Coded> {
  readonly key: () => string;
  readonly decode: (row: unknown) => E;
  /** Where the record is stored that it stands for: while the server refuses that, it doesn't know the code either. */
  readonly recordKey?: (entry: E) => string;
  readonly subTT: string;
  /** Said while they are loaded. */
  readonly doing: string;
  /** Names them to the user when they can't be had. */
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
      // Where a code stands twice, the first one counts.
      return new Map(entries.toReversed().map((entry) => [entry.qrCode, entry]));
    },
    new Map(),
  );
  const since = new Stored<readonly Change<E>[]>(
    () => `${key()}_since`,
    (json) =>
      list(json, (change) => {
        const { code, entry } = record(change);
        return { code: text(code), entry: entry === undefined ? undefined : decode(entry) };
      }),
    [],
  );

  /** By code. */
  async function all(): Promise<ReadonlyMap<string, E>> {
    const [sent, changes] = await readTogether(codes, since);
    if (changes.length === 0) return sent;
    const now = new Map(sent);
    for (const { code, entry } of changes) {
      if (entry) now.set(code, entry);
      else now.delete(code);
    }
    return now;
  }

  function change(code: string, entry?: E): StoreOp {
    return since.updateOp((changes) => [
      ...changes.filter((other) => other.code !== code),
      { code, entry },
    ]);
  }

  return {
    get key(): string {
      return codes.key;
    },
    /** Whatever changes here changes what codes stand for. */
    get keys(): readonly string[] {
      return [codes.key, since.key];
    },
    all,
    find: async (code: string) => (await all()).get(code),
    /** The step that lets a code stand for something, or for something else. */
    put: (entry: E): StoreOp => change(entry.qrCode, entry),
    /** The step that lets it stand for nothing. */
    remove: (code: string): StoreOp => change(code),

    async load(run: Run): Promise<void> {
      run.progress(doing);
      const request = getReadReq({ qorBT: 'OB', json: 'T', subTT });
      const sent = await readRawList(run, { key: codes.key, request, subject, rowsIn: 'qrData' });
      if (!sent) return;
      const keep: Group = (isNewer) => {
        const isOnlyHere = ({ entry }: Change<E>) =>
          Boolean(entry && recordKey && isNewer(recordKey(entry), 'own'));
        const rest = since.updateOp((changes) => changes.filter(isOnlyHere));
        return [[codes.key, sent.text], ...(isNewer(since.key) ? [] : [rest])];
      };
      await run.store(keep);
    },
  };
}
