/** One record that the user asks for, or has open, read from the server by itself. */
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewRecord } from '../../sync/engine/fresh.ts';
import type { Run } from '../../sync/engine/run.ts';
import type { RecordCache } from './record-cache.ts';
import type { Identified } from './stored-list.ts';

/** Undefined when the server has none; else the record, with the reply where that is kept as it came. */
type ReadOne<T> = (
  run: Run,
  id: string,
) => Promise<readonly [record: T | undefined, reply?: string]>;

export function singleRecords<T extends Identified, R extends Identified>(
  cache: Pick<RecordCache<T, R>, 'read' | 'renew'>,
  readOne: ReadOne<T>,
) {
  /**
   * Renews a record that the user is looking at; in ON-DEMAND mode only when it `isAskedFor`.
   * Undefined when the server has none.
   */
  async function renew(
    id: string,
    signal?: AbortSignal,
    isAskedFor = false,
  ): Promise<T | undefined> {
    const isStored = (await cache.read(id)) !== undefined;
    return renewRecord(
      async (run) => {
        const [fresh, reply] = await readOne(run, id);
        if (fresh) await run.store(...(await cache.renew(fresh, reply)));
        return fresh && cache.read(fresh.serviceRequestId);
      },
      { isStored, isAskedFor, ...(signal && { signal }) },
    );
  }

  /**
   * For a user who has asked for this one record: it comes from the server when the device lacks it,
   * and is read anew in ON-DEMAND mode too. False when there is none.
   */
  async function find(id: string, signal: AbortSignal): Promise<boolean> {
    if (!(await cache.read(id))) return (await renew(id, signal)) !== undefined;
    // Its screen asks in the other mode, and shows what comes in either.
    if (getPMO().syncMode === 'ON-DEMAND') {
      void quietly(renew(id, stay(), true));
    }
    return true;
  }

  return { renew, find };
}
