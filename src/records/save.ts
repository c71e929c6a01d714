/**
 * Saves every change to a record. An editor says what the server is told and how the record changes. Both are
 * stored in one transaction, together with the record's rows in lists and a new entry in its history. Only
 * then is the change saved. It is sent later, however long that takes.
 *
 *     const arrive: Write<WorkOrder> = {
 *       parameters: { fsbmt: 'submitArrival' },
 *       touches: 'arrival',
 *       change: (order, at) => ({ ...order, arrived: dateToQor(at) }),
 *       pending: 'Arrival Pending',
 *     };
 *     await save(workOrders, order, arrive);
 *     say('Saved');
 */
import { makeCall } from '../core/queue/queue.ts';
import { split, type Merge } from '../core/queue/sending/merge.ts';
import { requireRebaser, type Conflict } from '../core/queue/sending/rebase.ts';
import type { PartKind } from '../core/queue/parts.ts';
import {
  getPropsReq,
  type Bucket,
  type ChangeParameters,
  type Enclosure,
  type FormValues,
  type QueuedWrite,
  type TouchedParts,
} from '../core/queue/write.ts';
import type { Parameters } from '../core/requests/builders.ts';
import type { StoreOps } from '../core/store/store.ts';
import type { RECORDS } from '../core/strings/changes.ts';
import type { Fields } from '../core/text/decode.ts';
import { pendingEntry, type HistoryEntry } from './history.ts';
import {
  referenceParameters,
  serviceRequest,
  type Identified,
  type Reference,
} from './reference.ts';

export interface Editable extends Identified {
  readonly buildingId: string;
  /** Some kinds of record have none. */
  readonly history?: readonly HistoryEntry[];
}

/**
 * For changes that send more than the user has changed, or that decide something: how they go together with what the
 * server has by then. Needs a rebaser, which reads that.
 */
export interface Rebasing<T> {
  readonly fullParameters?: FullParameters<T>;
  /** Those of them that are only compared, and never sent. */
  readonly compareOnly?: readonly string[];
  /** Replaces `mergeChanges` where parameters can't be merged one by one. */
  readonly merge?: Merge;
  /**
   * What others have decided since, if it speaks against a decision of the user. `record` is the server's; what
   * the decision was based on stands in `write.base`, under names of `compareOnly`.
   */
  readonly conflict?: (record: T, write: QueuedWrite) => Conflict | undefined;
  /** Whether the change also does something that must not happen twice: then a lost update isn't repaired. */
  readonly mustNotRepeat?: (sent: Parameters) => boolean;
}

/** What the writes of a kind of record have in common. */
export interface WriteSettings<T extends Editable> extends Rebasing<T> {
  /** The server's name for changes of its records: `UpdateWO`. */
  readonly subTT: keyof typeof RECORDS;
  /** The parameter that names the building; by default `id_site`. */
  readonly site?: string;
  /** Whether the building is sent only when a record is created. */
  readonly isSiteSentOnce?: boolean;
  /** Whether each element of a list becomes a parameter of its own; by default they are joined in one. */
  readonly useDoubleNames?: boolean;
  /** The parameter with the placeholder of a new record; by default `sr_externalMapping`. */
  readonly placeholderAs?: string;
  /** For a kind whose new records are sent to another address than its changes: `getPropsReqPM`. */
  readonly creationReq?: typeof getPropsReq;
  /** Where unsent changes are counted. */
  bucket(record: T): Bucket;
  /** How requests name a record; by default as a service request. */
  reference?(record: T): Reference;
  /** What people call it; '' once it has a number that they know it by. */
  displayName?(record: T): string;
}

/**
 * For changes that send more values than the user has changed, by `fsbmt`: all these values as a record has
 * them. Such a change is rebased before it is sent, so that it doesn't overwrite what colleagues have
 * changed. `sent` are the parameters of the change, which say what part of the record it touches.
 */
export type FullParameters<T> = {
  readonly [Fsbmt in ChangeParameters['fsbmt']]?: (
    record: T,
    sent: Parameters,
  ) => Parameters | undefined;
};

/** A kind of record, as `save` and `create` need it. Each repository is one. */
export interface EditableKind<T extends Editable> extends WriteSettings<T> {
  /** Where it is stored. */
  key(id: string): string;
  /** The operations that change the stored record and its rows in lists. */
  change(record: T, change: (stored: T) => T): Promise<StoreOps>;
  /** The operations that store a new record and its rows in lists. */
  add(record: T): StoreOps;
}

export interface Write<T extends Editable> {
  /**
   * What the server is told besides the kind's `fullParameters` of the changed record; `fsbmt` names the
   * action, `subTT` a call that is not the kind's own.
   */
  readonly parameters: ChangeParameters;
  /** The parts of the record that it changes: `hold`, or `addition('comment')` if it only adds something. */
  readonly touches: TouchedParts;
  /** The parts whose changes must arrive first: a closing names what it requires, such as `photo`. */
  readonly dependsOn?: readonly PartKind[];
  /** What the user has typed or chosen, under the names that the form has. */
  readonly formValues?: FormValues;
  /** Other records that it refers to. */
  readonly references?: readonly Reference[];
  /** The placeholder of what it adds to the record. */
  readonly adds?: string;
  /** The id of what it deletes there. */
  readonly deletes?: string;
  /** A photo or a signature that goes along. */
  readonly enclosed?: Enclosure;
  /** Those of its parameters that give way to what colleagues have entered before it is sent. */
  readonly serverWins?: Parameters;
  /**
   * What the server is told instead if others have closed the record meanwhile, or 'drop' for nothing. By
   * default the author of a decision that conflicts with theirs is asked.
   */
  readonly onConflict?: ChangeParameters | 'drop';
  /** Changes the record as the server will. */
  readonly change?: (record: T, at: Date) => T;
  /** The entry in the history until the server has its own; for records that have a history. */
  readonly pending?: string;
}

/** Store operations of the transaction that creates a record, such as one that stores a link to it. */
export type Alongside<T = Editable & Fields> = (
  created: T,
  at: Date,
) => StoreOps | Promise<StoreOps>;

/**
 * Saves a write, or several in this order, together with the store operations in `alongside`. Throws if the
 * device can't store them; then nothing has changed.
 */
export async function save<T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: Write<T> | readonly Write<T>[],
  alongside: StoreOps = [],
): Promise<void> {
  const at = new Date();
  const all = [writes].flat() as readonly Write<T>[];
  const ops = await kind.change(record, (stored) => changed(stored, all, at));
  await makeCall(callsOf(kind, record, all, at), [...ops, ...alongside]);
}

/** The writes as calls of the queue. */
export const callsOf = <T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: readonly Write<T>[],
  at = new Date(),
) => writes.map((write) => callOf(kind, record, write, at));

/**
 * Saves a new record under its placeholder. The first write creates it, the others change it. Returns the
 * record as it is stored; `alongside` gets it, too, with the time.
 *
 *     await create(workOrders, order, { parameters: { subTT: 'NewWO', … } });
 */
export async function create<T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: Write<T> | readonly Write<T>[],
  alongside: Alongside<T> = () => [],
): Promise<T> {
  const at = new Date();
  const all = [writes].flat() as readonly Write<T>[];
  const created = changed(record, all, at);
  const others = await alongside(created, at);
  const creates = { creates: record.serviceRequestId, referencedBy: others.map(([key]) => key) };
  await makeCall(
    all.map((write, index) => callOf(kind, record, write, at, index === 0 ? creates : undefined)),
    [...kind.add(created), ...others],
  );
  return created;
}

/** In characters, for the names in the queue. */
const LONGEST_NAME = 100;

function callOf<T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  write: Write<T>,
  at: Date,
  creation?: Pick<QueuedWrite, 'creates' | 'referencedBy'>,
): QueuedWrite {
  const { parameters, touches, dependsOn, formValues, adds, deletes, enclosed, onConflict } = write;
  const isNew = creation !== undefined;
  const toReq = (isNew && kind.creationReq) || getPropsReq;
  const common = commonParameters(kind, record, write, at, isNew);
  const given = { ...parameters, ...common };
  // Nobody else can have changed a new record.
  const { sent, ...compared } = isNew
    ? { sent: given }
    : withFullParameters(kind, record, write, given, at);
  return toReq(
    sent,
    {
      module_name: kind.bucket(record),
      recordKey: kind.key(record.serviceRequestId),
      ...(record.externalMapping && { previousRecordKey: kind.key(record.externalMapping) }),
      touches,
      ...(dependsOn && { dependsOn }),
      ...(formValues && { formValues }),
      ...creation,
      ...(adds && { adds }),
      ...(deletes && { deletes }),
      ...(enclosed && { enclosed }),
      ...compared,
      ...(onConflict && {
        onConflict: onConflict === 'drop' ? onConflict : { ...onConflict, ...common },
      }),
      ...(kind.displayName && { displayName: kind.displayName(record).slice(0, LONGEST_NAME) }),
    },
    kind.useDoubleNames,
  );
}

/** What every change says: which record it is about, in which building, and when the user acted. */
function commonParameters<T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  { parameters, references = [] }: Write<T>,
  at: Date,
  isNew: boolean,
): Parameters {
  const { site = 'id_site', placeholderAs = 'sr_externalMapping' } = kind;
  const { serviceRequestId: id, buildingId } = record;
  const itself = kind.reference?.(record) ?? serviceRequest(id);
  return {
    subTT: parameters['subTT'] ?? kind.subTT,
    ...(isNew
      ? { ...referenceParameters(...references), extMappings: 1, [placeholderAs]: id }
      : referenceParameters(itself, ...references)),
    ...((isNew || !kind.isSiteSentOnce) && { [site]: buildingId }),
    tz: at.getTime(),
  };
}

/**
 * For a change that sends more than the user has changed: adds the record's other values to those that are `given`.
 * The queue rebases it by its `base`, which has all these values from before the change. `target` and `decided`
 * have them from after it.
 */
function withFullParameters<T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  { parameters, change, serverWins }: Write<T>,
  given: Parameters,
  at: Date,
) {
  const fullParameters = kind.fullParameters?.[parameters.fsbmt];
  const after = change?.(record, at) ?? record;
  const [full, decided] = split(fullParameters?.(after, given), kind.compareOnly);
  const sent = { ...parameters, ...full, ...given };
  // What is sent as it is in the base counts as unchanged, so the server's value wins.
  const base = serverWins ?? fullParameters?.(record, sent);
  if (!base) return { sent };
  requireRebaser(kind.key(record.serviceRequestId));
  const mayRepeat = change && !serverWins && !kind.mustNotRepeat?.(sent);
  const target = mayRepeat && fullParameters?.(after, sent);
  return {
    sent,
    base,
    ...(target && { target }),
    ...(Object.keys(decided).length > 0 && { decided }),
  };
}

function changed<T extends Editable>(record: T, writes: readonly Write<T>[], at: Date): T {
  return writes.reduce((before, { change, pending }) => {
    const next = change?.(before, at) ?? before;
    if (!pending) return next;
    return { ...next, history: [pendingEntry(pending, at), ...(next.history ?? [])] };
  }, record);
}
