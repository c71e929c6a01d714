/**
 * The stored queue: one encrypted row for each call. It has two lanes, in which calls are sent in the order of
 * their numbers. Adding, finding and removing a change cost the same however many wait.
 */
import type { StoreNames } from 'idb';
import { device } from '../../device/bridge.ts';
import { PICTURE, transact, type Call, type Tables, type Transaction } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { announce, applyOps, VALUES, type StoreOps } from '../store/store.ts';
import { subjectOf } from './subject.ts';
import {
  deletesRecord,
  dependsOn,
  isSameRecord,
  onlyAdds,
  withoutOverwritten,
} from './touched-parts.ts';
import { unstored, type Notes } from './unstored.ts';
import {
  BUCKETS,
  photoOf,
  sendsPicture,
  type Bucket,
  type Outline,
  type QueuedWrite,
} from './write.ts';

export interface QueuedCall {
  readonly number: number;
  /** Undefined if this device has lost it. */
  readonly write: QueuedWrite | undefined;
  /** Known even if the write is lost. */
  readonly outline: Outline;
  /** The record that it is about, in the user's words. */
  readonly subject: string;
  /** The numbers of the calls that it depends on. */
  readonly dependencies: readonly number[];
  /** Never sent before an earlier call that keeps its order, too. */
  readonly keepsOrder: boolean;
  readonly lane: Lane;
  /** Its author has sent it again, knowing what others have decided since. */
  readonly ignoresConflicts: boolean;
  /** The number by which the server recognizes it. */
  readonly token: number;
}

/** Refused calls that a full disk has no room to move are still in the table, but no longer wait. */
export const isVisible = (number: number) => !unstored.get(number)?.refusal;
/** Among this many calls, at least one is visible. */
const enough = () => unstored.size + 1;

/** Notes something of a waiting call, also on a full disk. */
export async function noteOfCall(number: number, noteFrom: (known: Notes) => Notes): Promise<void> {
  let notes: Notes | undefined;
  const noting = transact(['calls'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const call = await calls.get(number);
    if (!call) return;
    const known = unstored.get(number);
    notes = { ...known, ...noteFrom({ ...call, ...known }) };
    await calls.put({ ...call, ...notes }, number);
  });
  if (await tryStore(noting)) unstored.delete(number);
  else if (notes) unstored.set(number, notes);
}

/** Stores the calls and what they change on this device in one transaction. */
export async function enqueue(
  user: Pick<Call, 'owner' | 'login' | 'pmoId'>,
  writes: readonly QueuedWrite[],
  ops: StoreOps,
): Promise<void> {
  const mayDepend = writes.some((write) => write.dependsOn);
  const rows = await Promise.all(
    writes.map(async (write) => ({ ...user, ...headerOf(write), call: await seal(write) })),
  );
  /** Undefined if pictures wait that are not among these calls: a change may have to follow them. */
  const store = (waiting: readonly QueuedCall[]) =>
    transact(['calls', 'backups', 'written', ...VALUES], 'readwrite', async (transaction) => {
      const calls = transaction.objectStore('calls');
      const pictures = await calls.index('picture').getAllKeys(rangeOf(user.owner, 'pictures'));
      const known = new Set(waiting.map(({ number }) => number));
      if (pictures.some((number) => isVisible(number) && !known.has(number))) return undefined;
      const backups = transaction.objectStore('backups');
      const written = transaction.objectStore('written');
      const keys = await applyOps(transaction, ops);
      const kept: Earlier[] = [];
      for (const [index, row] of rows.entries()) {
        const write = writes[index]!;
        const earlier = [...waiting, ...kept];
        const dependencies = dependenciesOf(write, earlier);
        const call: Call = {
          ...row,
          ...placeOf(write, earlier),
          ...(dependencies.length > 0 && { dependencies }),
          ...(!photoOf(write) && { valueKeys: keys }),
        };
        const number = await calls.add(call);
        const { call: _, ...backup } = call;
        await backups.put(backup, number);
        kept.push({ number, write, dependencies, lane: laneOf(call) });
      }
      const call = kept.findLast(({ write }) => !photoOf(write))?.number;
      if (call) await Promise.all(keys.map((key) => written.put({ call }, key)));
      return keys;
    });
  // Usually no pictures wait, and nothing has to be read before a change is stored.
  let changed = await store(mayDepend ? await queuedCalls(user.owner) : []);
  while (!changed) {
    const read = mayDepend ? queuedCalls : picturesWaiting;
    changed = await store(await read(user.owner));
  }
  announce(changed);
}

/** What the queue must know of a call without unsealing it. */
const headerOf = (write: QueuedWrite) => ({
  bucket: write.module_name,
  // A photo may wait for long, and shows that itself: its record isn't marked as unsent.
  ...(!photoOf(write) && changedKeys(write)),
  subject: subjectOf(write),
  keepsOrder: write.keepsOrder ?? false,
  ...(write.creates && { creates: write.creates }),
  ...(write.adds && { adds: write.adds }),
});

const seal = (write: QueuedWrite) => device.vault.seal(JSON.stringify(write));

/** Replaces the writes of waiting and refused calls. On a full disk they stay as they are. */
export async function replaceWrites(writes: ReadonlyMap<number, QueuedWrite>): Promise<void> {
  const sealed = await Promise.all(
    Array.from(writes, async ([number, write]) => [number, await seal(write)] as const),
  );
  const replacing = transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const refused = transaction.objectStore('refused');
    for (const [number, call] of sealed) {
      const waiting = await calls.get(number);
      if (waiting) await calls.put({ ...waiting, call }, number);
      const row = await refused.get(number);
      if (row) await refused.put({ ...row, call: { ...row.call, call } }, number);
    }
  });
  await tryStore(replacing);
}

/** The records to mark as unsent: the changed one, and those that refer to a new one. */
function changedKeys({ recordKey, referencedBy }: QueuedWrite): Pick<Call, 'recordKeys'> {
  if (!recordKey) return {};
  return { recordKeys: referencedBy ? [recordKey, ...referencedBy] : recordKey };
}

type Earlier = Pick<QueuedCall, 'number' | 'write' | 'dependencies' | 'lane'>;

/**
 * The numbers of the earlier calls that a write depends on, and of those that they depend on. What a newer call
 * overwrites anyway is no dependency.
 */
function dependenciesOf(write: QueuedWrite, earlier: readonly Earlier[]): readonly number[] {
  const counted = earlier.filter((one) => dependsOn(write, one.write));
  const needed = counted.filter((one, place) => {
    const newer = counted.slice(place + 1).flatMap((later) => later.write ?? []);
    return dependsOn(write, withoutOverwritten(one.write!, newer));
  });
  const numbers = new Set(needed.flatMap(({ number, dependencies }) => [number, ...dependencies]));
  return [...numbers];
}

type Place = Pick<Call, 'picture' | 'follows'>;

/** The lane of a change, and which of the earlier ones there it follows. */
function placeOf(write: QueuedWrite, earlier: readonly Earlier[]): Place {
  const follows = earlier
    .filter((one) => one.lane === 'pictures' && one.write && mustFollow(write, one.write))
    .map(({ number }) => number);
  const isChange = !sendsPicture(write) && follows.length === 0;
  return {
    picture: photoOf(write) ? PICTURE.photo : isChange ? PICTURE.none : PICTURE.other,
    ...(follows.length > 0 && { follows }),
  };
}

/**
 * Whether a change must not overtake an earlier one of the pictures' lane. The log-out is the last of all, tenants get
 * messages in the order of writing, what is decided about a record after its closing arrives after it, and a record is
 * deleted after its pictures have arrived: the server would refuse them.
 */
const mustFollow = (write: QueuedWrite, earlier: QueuedWrite): boolean =>
  write.module_name === 'logout' ||
  dependsOn(write, earlier) ||
  (write.keepsOrder === true && earlier.keepsOrder === true) ||
  (isSameRecord(write, earlier) &&
    !onlyAdds(write) &&
    (!sendsPicture(earlier) || deletesRecord(write)));

/** By number, the places of those among the calls that follow others. They are given in the order of their numbers. */
export function placesOfFollowers(calls: readonly QueuedCall[]): ReadonlyMap<number, Place> {
  const places = new Map<number, Place>();
  const earlier: Earlier[] = [];
  for (const call of calls) {
    const place = call.write && placeOf(call.write, earlier);
    if (place?.follows) places.set(call.number, place);
    earlier.push(place ? { ...call, lane: laneOf(place) } : call);
  }
  return places;
}

/** A number of calls: nobody makes that many while one read is under way. */
const LONG_AGO = 1000;

/** Forgets which values were changed by calls of long ago: no read that is under way can be older. */
export async function forgetOldChanges(): Promise<void> {
  await transact(['calls', 'written'], 'readwrite', async (transaction) => {
    const written = transaction.objectStore('written');
    const [unsent, last] = await Promise.all([
      transaction.objectStore('calls').openKeyCursor(),
      written.index('call').openKeyCursor(null, 'prev'),
    ]);
    const current = Math.min(unsent?.key ?? Infinity, last?.key ?? 0);
    const old = IDBKeyRange.upperBound(current - LONG_AGO);
    const keys = await written.index('call').getAllKeys(old);
    await Promise.all(keys.map((key) => written.delete(key)));
  });
}

/**
 * Photos and signatures are sent beside all other changes, which overtake them. What must not, such as a closing that
 * lists its photos, follows them in their lane.
 */
export type Lane = 'changes' | 'pictures';

/** Whose calls are sent, and which. */
export interface QueueView {
  readonly owner: string;
  readonly lane: Lane;
  /** Calls of the pictures' lane that aren't tried again for now: only what follows them waits. */
  readonly skipped: ReadonlyMap<number, unknown>;
  /** The only calls that may be sent now; by default, all may. */
  readonly only?: ReadonlySet<number> | undefined;
}

export async function nextCall(view: QueueView): Promise<QueuedCall | undefined> {
  return unsealFound(
    await transact(['calls'], 'readonly', (transaction) => find(transaction, view)),
  );
}

export async function queuedCalls(owner: string): Promise<QueuedCall[]> {
  const calls = await allCalls(owner);
  return calls.filter(({ number }) => isVisible(number));
}

/** The range of the lane's calls in the index `picture`; by default, of all calls. */
function rangeOf(owner: string, lane?: Lane): IDBKeyRange {
  const first = lane === 'pictures' ? PICTURE.photo : PICTURE.none;
  const last = lane === 'changes' ? PICTURE.none : PICTURE.other;
  return IDBKeyRange.bound([owner, first], [owner, last]);
}

async function picturesWaiting(owner: string): Promise<QueuedCall[]> {
  const found = await transact(['calls'], 'readonly', (transaction) => {
    const calls = transaction.objectStore('calls').index('picture');
    const range = rangeOf(owner, 'pictures');
    return Promise.all([calls.getAllKeys(range), calls.getAll(range)]);
  });
  return (await unsealAll(...found)).filter(({ number }) => isVisible(number));
}

/** Hidden ones included. */
export async function allCalls(owner: string): Promise<QueuedCall[]> {
  const found = await transact(['calls'], 'readonly', (transaction) => {
    const calls = transaction.objectStore('calls').index('owner');
    return Promise.all([calls.getAllKeys(owner), calls.getAll(owner)]);
  });
  return unsealAll(...found);
}

const unsealAll = (numbers: readonly number[], rows: readonly Call[]) =>
  Promise.all(rows.map((row, index) => unseal(numbers[index]!, row)));

interface Removed {
  /** Whether it was still there. */
  readonly removed: boolean;
  /** The call to send next. */
  readonly next: QueuedCall | undefined;
  /** At most the pictures' lane has calls left. */
  readonly isDrained: boolean;
  /** Whether any of the user's calls were refused. */
  readonly hasRefused: boolean;
}

/** Removes a call. Nothing is written, so that it works on a full disk. */
export async function dequeue(view: QueueView, number: number): Promise<Removed> {
  const { owner } = view;
  unstored.delete(number);
  const [removed, , next, changes, refused] = await transact(
    ['calls', 'refused'],
    'readwrite',
    (transaction) => {
      const calls = transaction.objectStore('calls');
      // Requested all at once, since the queue waits for the answers.
      return Promise.all([
        calls.getKey(number),
        calls.delete(number),
        find(transaction, view),
        calls.index('picture').getAllKeys([owner, PICTURE.none], enough()),
        transaction.objectStore('refused').index('owner').getKey(owner),
      ]);
    },
    // If a power cut undoes this, the call is sent again, and the server ignores a number that it knows.
    'relaxed',
  );
  return {
    removed: removed !== undefined,
    next: await unsealFound(next),
    isDrained: !changes.some(isVisible),
    hasRefused: refused !== undefined,
  };
}

type Found = readonly [number: number, call: Call] | undefined;

const laneOf = ({ picture }: Place): Lane => (picture === PICTURE.none ? 'changes' : 'pictures');

/** The first call of the lane that may be sent now. A picture waits for what was changed before it. */
async function find<N extends StoreNames<Tables>, M extends 'readonly' | 'readwrite'>(
  transaction: Transaction<N | 'calls', M>,
  { owner, lane, skipped, only }: QueueView,
): Promise<Found> {
  const calls = transaction.objectStore('calls');
  const mayGo = (number: number) => isVisible(number) && only?.has(number) !== false;
  if (lane === 'changes') {
    let change = await calls.index('picture').openCursor([owner, PICTURE.none]);
    while (change && !mayGo(change.primaryKey)) change = await change.continue();
    return change ? [change.primaryKey, change.value] : undefined;
  }
  const left = new Set<number>();
  let at = await calls.index('owner').openCursor(owner);
  for (; at; at = await at.continue()) {
    const { primaryKey: number, value: call } = at;
    if (!isVisible(number)) continue;
    if (!mayGo(number) || skipped.has(number) || call.follows?.some((one) => left.has(one))) {
      left.add(number);
    } else return laneOf(call) === lane ? [number, call] : undefined;
  }
  return undefined;
}

const unsealFound = async (found: Found) => found && unseal(...found);

export async function unseal(number: number, row: Call): Promise<QueuedCall> {
  const {
    call,
    subject,
    dependencies = [],
    keepsOrder,
    ignoresConflicts = false,
    token = number,
  } = row;
  const text = await device.vault.unseal(call);
  const write = text === undefined ? undefined : (JSON.parse(text) as QueuedWrite);
  const outline = write ?? outlineOf(row);
  return {
    number,
    write,
    outline,
    subject,
    dependencies,
    keepsOrder,
    lane: laneOf(row),
    ignoresConflicts,
    token,
  };
}

function outlineOf({ recordKeys, creates, adds }: Call): Outline {
  const [recordKey, ...referencedBy] = [recordKeys ?? []].flat();
  return {
    ...(recordKey && { recordKey, referencedBy }),
    ...(creates && { creates }),
    ...(adds && { adds }),
  };
}

/** Whether calls wait in the lane; by default, in any. */
export function hasWaitingCalls(owner: string, lane?: Lane): Promise<boolean> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls').index('picture');
    return (await calls.getAllKeys(rangeOf(owner, lane), enough())).some(isVisible);
  });
}

/** Whether anybody's changes wait on this device; a log-out is none. */
export function hasChangesOfAnybody(): Promise<boolean> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls').index('bucket');
    let cursor = await calls.openKeyCursor();
    while (cursor?.key[1] === 'logout') cursor = await cursor.continue();
    return cursor !== null;
  });
}

/** Whether one of the waiting calls has failed, though the server was reached. */
export async function hasFailedCalls(owner: string): Promise<boolean> {
  const calls = await transact(['calls'], 'readonly', (transaction) =>
    transaction.objectStore('calls').index('owner').getAll(owner),
  );
  return calls.some(
    ({ rejections, troubles, failedReads, isStuck }) =>
      rejections ?? troubles ?? failedReads ?? isStuck,
  );
}

/** Log-outs are not counted. */
export function countByBucket(owner: string): Promise<Record<Bucket, number>> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls').index('bucket');
    const counts = BUCKETS.map(async (bucket) => {
      const numbers = await calls.getAllKeys([owner, bucket]);
      return [bucket, numbers.filter(isVisible).length] as const;
    });
    return Object.fromEntries(await Promise.all(counts)) as Record<Bucket, number>;
  });
}

/** The range of all rows of an owner, in an index by owner and a second key. */
const ofOwner = (owner: string) => IDBKeyRange.bound([owner, ''], [owner, [[]]]);

/** The store keys of records with waiting calls, or that refer to a new record that waits. */
export function recordsWaiting(owner: string): Promise<ReadonlySet<string>> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const found = new Set<string>();
    const calls = transaction.objectStore('calls').index('recordKeys');
    let cursor = await calls.openKeyCursor(ofOwner(owner));
    while (cursor) {
      if (isVisible(cursor.primaryKey)) for (const key of [cursor.key[1]].flat()) found.add(key);
      cursor = await cursor.continue();
    }
    return found;
  });
}
