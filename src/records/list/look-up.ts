/** Looks up records on the server by what the user has chosen, such as those of one building or tenant. */
import { getPMO } from '../../core/session/session.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import { readList, type Fresh, type Row, type RowSource } from '../../sync/engine/load-list.ts';
import type { Run } from '../../sync/engine/run.ts';
import type { FoundRows } from '../cache/found-rows.ts';
import type { Identified } from '../reference.ts';
import type { Source } from './filters.ts';

interface Lookup<
  T extends Identified,
  R extends Identified,
  Sent extends Row,
> extends RowSource<Sent> {
  /** Where the results are stored. */
  readonly found: FoundRows<T, R>;
  /** Identifies what is looked up, for instance by the parameters of the request. */
  readonly lookup: string;
  readonly store: (run: Run, fresh: Fresh<Sent>) => Promise<unknown>;
}

/** A lookup may rightly find nothing: an empty reply is accepted, whatever was found before. */
const NONE = { ids: async () => [] };

/** By store key: the user's latest lookup. */
const latest = new Map<string, string>();

export function lookUp<T extends Identified, R extends Identified, Sent extends Row>({
  found,
  lookup,
  store,
  ...source
}: Lookup<T, R, Sent>): Source<R> {
  const rows = found.for(lookup);
  async function read(run: Run): Promise<void> {
    // Whoever asks again shares this read: an answer that never comes would keep the list loading for minutes.
    const awaited = run.part({ isOptional: true });
    const fresh = await readList(awaited, { ...source, rows: NONE });
    if (fresh.shouldStore && latest.get(found.key) === lookup) await store(awaited, fresh);
  }
  return {
    rows,
    needsNetwork: true,
    async renew(isAskedFor = false) {
      latest.set(found.key, lookup);
      await renewList(`${found.key} ${lookup}`, read, {
        isStored: (await found.for(lookup).read()) !== undefined,
        // In ON-DEMAND mode no refresh would bring the results.
        isAskedFor: isAskedFor || getPMO().syncMode === 'ON-DEMAND',
      });
    },
  };
}
