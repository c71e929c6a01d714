/** One record that the user asks for, or has open, read from the server by itself. */
import { CONST } from '../../core/constants.ts';
import { isRefusedRecord, onQueue } from '../../core/queue/queue.ts';
import { unlessOvertaken } from '../../core/reads/reads.ts';
import { getReadReq, type Parameters } from '../../core/requests/builders.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { list, record, type Fields } from '../../core/text/decode.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewRecord } from '../../sync/engine/fresh.ts';
import { delayListsFor } from '../../sync/engine/lists.ts';
import type { Run } from '../../sync/engine/run.ts';
import {
  hasId,
  isPlaceholder,
  referenceParameters,
  serviceRequest,
  type Identified,
} from '../reference.ts';
import type { Editable } from '../save.ts';
import type { RecordCache } from './record-cache.ts';

interface Request<T> {
  /** All but the record's name. */
  readonly parameters: Parameters;
  readonly decode: (value: unknown) => T;
  /** False for a reply that lacks what nobody may take for empty. */
  readonly isWhole?: (sent: Fields) => boolean;
  /** Names the record to the user when it can't be had, with its number: "PM Task". */
  readonly subject: string;
  /** In milliseconds; half a minute where nothing is said. */
  readonly timeout?: number;
}

/** Asks the server for one record, and answers it with the reply; undefined when there is none. */
export async function readRecord<T extends Identified>(
  run: Run,
  id: string,
  { parameters, decode, isWhole = () => true, subject, timeout = CONST.HALF_MINUTE }: Request<T>,
): Promise<readonly [record: T | undefined, reply: string]> {
  const request = getReadReq({ ...parameters, ...referenceParameters(serviceRequest(id)) });
  const name = isPlaceholder(id) ? subject : `${subject} ${id}`;
  const { value, text } = await run.read({ ...request, timeout }, `${name}.`, ({ data }) =>
    Array.isArray(data) && list(data, record).every(isWhole) ? list(data, decode) : undefined,
  );
  // Only what was asked for is kept under its name.
  return [value.find((one) => hasId(one, id)), text];
}

/** Undefined when the server has none; else the record, with the reply where that is kept as it came. */
export type ReadOne<T> = (
  run: Run,
  id: string,
  timeout: number,
) => Promise<readonly [record: T | undefined, reply?: string]>;

type Cache<T extends Editable, R extends Identified> = Pick<
  RecordCache<T, R>,
  'key' | 'read' | 'renew' | 'lists'
>;

export function renewerOf<T extends Editable, R extends Identified>(
  cache: Cache<T, R>,
  readOne: ReadOne<T>,
) {
  /** Whether the server gives another one that the device has; also where there is none. */
  async function givesOthers(run: Run, id: string, timeout: number): Promise<boolean> {
    const ids = (await Promise.all(cache.lists.map((one) => one.ids()))).flat();
    const other = ids.find((one) => one !== id && !isPlaceholder(one));
    return !other || (await readOne(run, other, timeout))[0] !== undefined;
  }

  /**
   * Renews a record that the user is looking at; in ON-DEMAND mode only when it `isAskedFor`.
   * Undefined when the server has none.
   */
  return async function renew(
    id: string,
    signal?: AbortSignal,
    isAskedFor = false,
  ): Promise<T | undefined> {
    const stored = await cache.read(id);
    // Nobody else has one that was made here and refused.
    if (stored && (await isRefusedRecord(cache.key(stored.serviceRequestId)))) {
      throw new RequestFailure('pending');
    }
    return renewRecord(
      async (run) => {
        // Somebody may wait for what isn't here.
        const timeout = stored ? CONST.FIVE_SECONDS : CONST.HALF_MINUTE;
        const [fresh, reply] = await readOne(run, id, timeout);
        // A server that has none of them any more is out of order.
        if (stored && !fresh && !(await givesOthers(run, id, timeout))) {
          throw new RequestFailure('unreadable');
        }
        if (!fresh) return undefined;
        const { serviceRequestId: now } = fresh;
        const groups = await cache.renew(fresh, reply);
        await run.store(unlessOvertaken(cache.key(now), run.asked, ...groups));
        return cache.read(now);
      },
      { isStored: stored !== undefined, isAskedFor, ...(signal && { signal }) },
    );
  };
}

/** `isOurs` says whether anybody will look for a record here that was made here: always where nothing is said. */
export function singleRecords<T extends Editable, R extends Identified>(
  cache: Cache<T, R>,
  readOne: ReadOne<T>,
  isOurs: (made: T) => boolean = () => true,
) {
  const read = renewerOf(cache, readOne);

  /**
   * For a user who has asked for this one record: it comes from the server when the device lacks it,
   * and is read anew in ON-DEMAND mode too. False when there is none.
   */
  async function find(id: string, signal: AbortSignal): Promise<boolean> {
    if (!(await cache.read(id))) return (await read(id, signal)) !== undefined;
    // Its screen asks in the other mode, and shows what comes in either.
    if (getPMO().syncMode === 'ON-DEMAND') {
      void quietly(read(id, stay(), true));
    }
    return true;
  }

  // Others soon link to what was made here by its number, which the device must know without a network.
  let made: readonly string[] = [];
  /** Those of which the number is being read. */
  const numbered = new Map<string, Promise<T | undefined>>();
  onQueue((news) => {
    if (news.type === 'sent' && news.creates && news.about === cache.key(news.creates)) {
      made = [...made, news.creates];
    }
    if (news.type !== 'drained') return;
    numbered.clear();
    for (const id of made) {
      const reading = readNumber(id);
      numbered.set(id, reading);
      void quietly(delayListsFor(reading).finally(() => numbered.delete(id)));
    }
    made = [];
  });
  async function readNumber(id: string): Promise<T | undefined> {
    const stored = await cache.read(id);
    return stored && !isOurs(stored) ? stored : read(id, stay());
  }

  /** Who has one open that was made here waits for the same answer. */
  const renew: typeof read = (id, ...how) => numbered.get(id) ?? read(id, ...how);

  return { renew, find };
}
