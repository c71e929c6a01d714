/** Reads one record from the server by itself: one that the user asks for or has open. */
import { CONST } from '../../core/constants.ts';
import { isRefusedRecord, onQueue } from '../../core/queue/queue.ts';
import { unlessOvertaken } from '../../core/reads/reads.ts';
import { getReadReq, type Parameters } from '../../core/requests/builders.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getPMO } from '../../core/session/session.ts';
import { stay } from '../../core/session/stay.ts';
import { getChangeCodes } from '../../core/store/change-codes.ts';
import { list, record, type Fields } from '../../core/text/decode.ts';
import { listIn } from '../../sync/engine/empty-lists.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewRecord, type RenewOptions } from '../../sync/engine/fresh.ts';
import { delayListsFor } from '../../sync/engine/load-list.ts';
import type { Run } from '../../sync/engine/run.ts';
import {
  hasId,
  isPlaceholder,
  lastingId,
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
  /** False for a reply that lacks a part which would wrongly count as empty. */
  readonly isWhole?: (sent: Fields) => boolean;
  /** Names the record in an error message, before its number: "PM Task". */
  readonly subject: string;
  /** In milliseconds; by default half a minute. */
  readonly timeout?: number;
}

/** Reads one record, and returns it with the reply's text; the record is undefined if the server has none. */
export async function readRecord<T extends Identified>(
  run: Run,
  id: string,
  { parameters, decode, isWhole = () => true, subject, timeout = CONST.HALF_MINUTE }: Request<T>,
): Promise<readonly [record: T | undefined, reply: string]> {
  const request = getReadReq({ ...parameters, ...referenceParameters(serviceRequest(id)) });
  const name = isPlaceholder(id) ? subject : `${subject} ${id}`;
  const { value, text } = await run.read({ ...request, timeout }, `${name}.`, (fields) => {
    const rows = listIn(fields, 'data')?.rows;
    return rows && list(rows, record).every(isWhole) ? list(rows, decode) : undefined;
  });
  // Another record in the reply must not be stored in its place.
  return [value.find((one) => hasId(one, id)), text];
}

/** The record, undefined if the server has none, with the reply's text where that is stored as it came. */
export type ReadOne<T> = (
  run: Run,
  id: string,
  timeout: number,
) => Promise<readonly [record: T | undefined, reply?: string]>;

type Cache<T extends Editable, R extends Identified> = Pick<
  RecordCache<T, R>,
  'key' | 'read' | 'keepSingle' | 'lists' | 'listsOf'
>;

export function renewerOf<T extends Editable, R extends Identified>(
  cache: Cache<T, R>,
  readOne: ReadOne<T>,
) {
  /** Tries another stored record, to tell a deleted one from a faulty server. True if there is none to try. */
  async function hasAnother(run: Run, stored: T, timeout: number): Promise<boolean> {
    const lists = cache.listsOf?.(stored) ?? cache.lists;
    const ids = (await Promise.all(lists.map((one) => one.ids()))).flat();
    const other = ids.find((one) => !hasId(stored, one) && !isPlaceholder(one));
    return !other || (await readOne(run, other, timeout))[0] !== undefined;
  }

  /** Reads the record on screen again; `when` as for lists. Undefined if the server has none. */
  return async function renew(
    id: string,
    signal?: AbortSignal,
    when: Pick<RenewOptions, 'always' | 'isAskedFor'> = {},
  ): Promise<T | undefined> {
    const stored = await cache.read(id);
    // The server has refused to create it: only this device has it.
    if (stored && (await isRefusedRecord(cache.key(stored.serviceRequestId)))) {
      throw new RequestFailure('pending');
    }
    // None if the record was changed here since it was read.
    const [code] = stored ? await getChangeCodes([cache.key(stored.serviceRequestId)]) : [];
    return renewRecord(
      async (run) => {
        // The answer gets more time if the user waits for it: for the record itself, or for their changes,
        // which are pending on screen until then.
        const timeout = code ? CONST.FIVE_SECONDS : CONST.HALF_MINUTE;
        const [fresh, reply] = await readOne(run, id, timeout);
        // If other records are missing, too, the server is faulty, and this one isn't gone.
        if (stored && !fresh && !(await hasAnother(run, stored, timeout))) {
          throw new RequestFailure('unreadable');
        }
        if (!fresh) return undefined;
        const { serviceRequestId: presentId } = fresh;
        const groups = await cache.keepSingle(fresh, reply);
        await run.store(unlessOvertaken(cache.key(presentId), run.asked, ...groups));
        // A new record stays under its placeholder while changes of it wait.
        return (await cache.read(presentId)) ?? cache.read(lastingId(fresh));
      },
      { isStored: stored !== undefined, ...when, ...(signal && { signal }) },
    );
  };
}

/** `isOurs` says whether a record that was created here will be needed here again; by default always. */
export function singleRecords<T extends Editable, R extends Identified>(
  cache: Cache<T, R>,
  readOne: ReadOne<T>,
  isOurs: (created: T) => boolean = () => true,
) {
  const read = renewerOf(cache, readOne);

  /**
   * For a user who opens this record: reads it from the server if the device lacks it, and renews it in
   * ON-DEMAND mode, too. Returns the id that it has on the device; undefined if there is none.
   */
  async function find(id: string, signal: AbortSignal): Promise<string | undefined> {
    if (!(await cache.read(id))) return (await read(id, signal))?.serviceRequestId;
    // In AUTO mode its screen renews it; in both modes the screen shows the new copy.
    if (getPMO().syncMode === 'ON-DEMAND') {
      void quietly(read(id, stay(), { isAskedFor: true }));
    }
    return id;
  }

  // Once a new record is sent, its number is read at once: other records soon refer to it by that, and the
  // device may be offline by then.
  let created: readonly string[] = [];
  /** By placeholder: the reads of new records that are under way. */
  const reads = new Map<string, Promise<T | undefined>>();
  onQueue((event) => {
    if (event.type === 'sent' && event.creates && event.recordKey === cache.key(event.creates)) {
      created = [...created, event.creates];
    }
    if (event.type !== 'drained') return;
    reads.clear();
    for (const id of created) {
      const reading = readNumber(id);
      reads.set(id, reading);
      void quietly(delayListsFor(reading).finally(() => reads.delete(id)));
    }
    created = [];
  });
  async function readNumber(id: string): Promise<T | undefined> {
    const stored = await cache.read(id);
    return stored && !isOurs(stored) ? stored : read(id, stay());
  }

  /** A screen that has a new record open shares the read that is under way. */
  const renew: typeof read = (id, ...options) => reads.get(id) ?? read(id, ...options);

  return { renew, find };
}
