/**
 * The one road of a change to a record. An editor says what the server is to be told and how the
 * record changes; both are kept in one transaction, with the record's rows in lists and a line on
 * top of its history. Only then is the change saved; it will be sent, however long that takes.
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
import { requireRebaser } from '../core/queue/sending/rebase.ts';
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

/** What all writes of a kind of record carry. */
export interface WriteSettings<T extends Editable> {
  /** The server's name for changes of its records: `UpdateWO`. */
  readonly subTT: keyof typeof RECORDS;
  /** The parameter that names the building: `id_site` where nothing is said. */
  readonly site?: string;
  /** Whether only a new record names its building. */
  readonly isSiteSentOnce?: boolean;
  /** Whether each element of a list is a parameter of its own: one that joins them where nothing is said. */
  readonly useDoubleNames?: boolean;
  /** The parameter with the placeholder of a new record: `sr_externalMapping` where nothing is said. */
  readonly placeholderAs?: string;
  /** For a kind whose new records go elsewhere than its changes: `getPropsReqPM`. */
  readonly creationReq?: typeof getPropsReq;
  /** Where unsent changes are counted. */
  bucket(record: T): Bucket;
  /** How a record is named: as a service request where nothing is said. */
  reference?(record: T): Reference;
  /** What people call it; '' once it has a number that they know it by. */
  displayName?(record: T): string;
  /** Its loaders say how the server is asked for it. */
  readonly fullParameters?: FullParameters<T>;
  /** Of these changes: whether one does something besides that must not happen twice. */
  readonly mustNotRepeat?: (told: Parameters) => boolean;
}

/**
 * For changes that tell more than the user has changed, by `fsbmt`: what they tell of a record as it is.
 * What colleagues have changed of that until a write goes out stays. `told` names the part that it is about.
 */
export type FullParameters<T> = {
  readonly [Fsbmt in ChangeParameters['fsbmt']]?: (
    record: T,
    told: Parameters,
  ) => Parameters | undefined;
};

/** A kind of record is its repository, which says all that the road has to know. */
export interface EditableKind<T extends Editable> extends WriteSettings<T> {
  /** Where it is stored. */
  key(id: string): string;
  /** The steps that change the record, as it is stored at that moment, and its rows in lists. */
  change(record: T, change: (stored: T) => T): Promise<StoreOps>;
  /** The steps that store a new record, and its rows in lists. */
  add(record: T): StoreOps;
}

export interface Write<T extends Editable> {
  /** What the server is told; `fsbmt` names the action, `subTT` a call that is not the kind's own. */
  readonly parameters: ChangeParameters;
  /** Which parts of the record: `hold`, or `another('comment')` where it only adds. */
  readonly touches: TouchedParts;
  /** Of an end: what it was checked for, such as `answer` and `photo`. Of what follows an end: that. */
  readonly dependsOn?: readonly string[];
  /** What the user has typed or chosen, under the names that the form has. */
  readonly formValues?: FormValues;
  /** Other records that it is about. */
  readonly references?: readonly Reference[];
  /** The placeholder of what it adds to the record. */
  readonly adds?: string;
  /** The id of what it deletes there. */
  readonly deletes?: string;
  /** A photo or a signature that goes along. */
  readonly enclosed?: Enclosure;
  /** What of it gives way to whatever others have told by the time it goes out. */
  readonly serverWins?: Parameters;
  /** Changes the record as the server will. */
  readonly change?: (record: T, at: Date) => T;
  /** The line of the history until the server has its own; for records that have a history. */
  readonly pending?: string;
}

/** What is kept together with a new record, such as a link to it. */
export type Alongside<T = Editable & Fields> = (
  created: T,
  at: Date,
) => StoreOps | Promise<StoreOps>;

/**
 * Saves a write, or several of which each follows on the one before; `alongside` is kept with them.
 * Fails when the device can't keep it: nothing has changed then.
 */
export async function save<T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: Write<T> | readonly Write<T>[],
  alongside: StoreOps = [],
): Promise<void> {
  const at = new Date();
  const all = [writes].flat() as readonly Write<T>[];
  const steps = await kind.change(record, (stored) => changed(stored, all, at));
  await makeCall(callsOf(kind, record, all, at), [...steps, ...alongside]);
}

/** What the server would be told of them. */
export const callsOf = <T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  writes: readonly Write<T>[],
  at = new Date(),
) => writes.map((write) => callOf(kind, record, write, at));

/**
 * Saves a record that is new, under its placeholder: the first write creates it, the others follow on
 * that. Answers the record as it is stored; `alongside` gets it, too, and when that was.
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

/** In characters, of what a queued write carries along. */
const LONGEST_NAME = 100;

function callOf<T extends Editable>(
  kind: EditableKind<T>,
  record: T,
  write: Write<T>,
  at: Date,
  creation?: Pick<QueuedWrite, 'creates' | 'referencedBy'>,
): QueuedWrite {
  const {
    parameters,
    references = [],
    touches,
    dependsOn,
    formValues,
    adds,
    deletes,
    enclosed,
    serverWins,
  } = write;
  const isNew = creation !== undefined;
  const { site = 'id_site', placeholderAs = 'sr_externalMapping' } = kind;
  const { serviceRequestId: id, buildingId } = record;
  const itself = kind.reference?.(record) ?? serviceRequest(id);
  const toReq = (isNew && kind.creationReq) || getPropsReq;
  const sent = {
    ...parameters,
    subTT: parameters['subTT'] ?? kind.subTT,
    ...(isNew
      ? { ...referenceParameters(...references), extMappings: 1, [placeholderAs]: id }
      : referenceParameters(itself, ...references)),
    ...((isNew || !kind.isSiteSentOnce) && { [site]: buildingId }),
    tz: at.getTime(),
  };
  const fullParameters = isNew ? undefined : kind.fullParameters?.[parameters.fsbmt];
  const base = serverWins ?? fullParameters?.(record, sent);
  if (base) requireRebaser(kind.key(id));
  const mayRepeat = base && write.change && !serverWins && !kind.mustNotRepeat?.(sent);
  const target = mayRepeat && fullParameters?.(write.change(record, at), sent);
  return toReq(
    sent,
    {
      module_name: kind.bucket(record),
      recordKey: kind.key(id),
      ...(record.externalMapping && { previousRecordKey: kind.key(record.externalMapping) }),
      touches,
      ...(dependsOn && { dependsOn }),
      ...(formValues && { formValues }),
      ...creation,
      ...(adds && { adds }),
      ...(deletes && { deletes }),
      ...(enclosed && { enclosed }),
      ...(base && { base }),
      ...(target && { target }),
      ...(kind.displayName && { displayName: kind.displayName(record).slice(0, LONGEST_NAME) }),
    },
    kind.useDoubleNames,
  );
}

function changed<T extends Editable>(record: T, writes: readonly Write<T>[], at: Date): T {
  return writes.reduce((before, { change, pending }) => {
    const next = change?.(before, at) ?? before;
    if (!pending) return next;
    return { ...next, history: [pendingEntry(pending, at), ...(next.history ?? [])] };
  }, record);
}
