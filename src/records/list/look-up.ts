/** Asks the server for records as the user has put it together: those of one building, or of a tenant. */
import { getPMO } from '../../core/session/session.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import { readList, type Fresh, type Row, type RowSource } from '../../sync/engine/lists.ts';
import type { Run } from '../../sync/engine/run.ts';
import type { FoundRows } from '../cache/found-rows.ts';
import type { Identified } from '../reference.ts';
import type { Source } from './filters.ts';

interface Lookup<
  T extends Identified,
  R extends Identified,
  Sent extends Row,
> extends RowSource<Sent> {
  /** Where the rows are kept. */
  readonly found: FoundRows<T, R>;
  /** What is looked up, in a text of its own. */
  readonly lookup: string;
  readonly store: (run: Run, fresh: Fresh<Sent>) => Promise<unknown>;
}

/** There may be nothing of what was looked up: whatever was found for it before, an empty list is believed. */
const NONE = { ids: async () => [] };

/** What the user has looked up last, by where it is kept. */
const latest = new Map<string, string>();

export function lookUp<T extends Identified, R extends Identified, Sent extends Row>({
  found,
  lookup,
  store,
  ...source
}: Lookup<T, R, Sent>): Source<R> {
  const rows = found.for(lookup);
  async function read(run: Run): Promise<void> {
    const fresh = await readList(run, { ...source, rows: NONE });
    if (fresh.shouldStore && latest.get(found.key) === lookup) await store(run, fresh);
  }
  return {
    rows,
    needsNetwork: true,
    async renew(isAskedFor = false) {
      latest.set(found.key, lookup);
      await renewList(`${found.key} ${lookup}`, read, {
        isStored: (await found.for(lookup).read()) !== undefined,
        // No refresh brings it.
        isAskedFor: isAskedFor || getPMO().syncMode === 'ON-DEMAND',
      });
    },
  };
}
