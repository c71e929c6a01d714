/**
 * The stored queue: one sealed row a call, in the order of their numbers. Keeping, finding the first
 * and removing cost the same however many wait.
 *
 * A refused call leaves it. On a full disk it can't: it is passed over instead, as if it had left. A photo that
 * takes long goes last from then on; all others keep their order. A message to tenants stays behind earlier ones, also
 * behind one whose photo takes long.
 */
import type { StoreNames } from 'idb';
import { exec } from '../../device/bridge.ts';
import { transact, type Call, type Tables, type Transaction } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { announce, applyOps, VALUES, type StoreOps } from '../store/store.ts';
import { decodeWrite, encodeWrite } from './older.ts';
import { subjectOf } from './subject.ts';
import { dependsOn, closesRecord, withoutOverwritten } from './touched-parts.ts';
import { BUCKETS, photoOf, type Bucket, type Outline, type QueuedWrite } from './write.ts';

export interface QueuedCall {
  readonly number: number;
  /** Undefined when the device can't read it any more. */
  readonly write: QueuedWrite | undefined;
  /** Known also then. */
  readonly outline: Outline;
  /** The record that it is about, in the user's words. */
  readonly subject: string;
  /** The numbers of those that it must not arrive without. */
  readonly dependencies: readonly number[];
  /** It goes past no other that does so, too: a message to tenants. */
  readonly keepsOrder: boolean;
  /** It takes long, and goes last. */
  readonly isLate: boolean;
}

const skippedNumbers = new Set<number>();
const isNotSkipped = (number: number) => !skippedNumbers.has(number);
/** Of so many calls, one at least is in line. */
const enough = () => skippedNumbers.size + 1;

export function skipCall(number: number): void {
  skippedNumbers.add(number);
}

export function unskipCall(number: number): void {
  skippedNumbers.delete(number);
  lateInMemory.delete(number);
}

/** What a full disk could not take is known to this run only. */
const lateInMemory = new Set<number>();
const isLate = (number: number, call: Call) => call.isLate ?? lateInMemory.has(number);

/** Has a photo go last from now on, after a restart, too. */
export async function putLast(number: number): Promise<void> {
  const marking = transact(
    ['calls'],
    'readwrite',
    async (transaction) => {
      const calls = transaction.objectStore('calls');
      const call = await calls.get(number);
      if (call && !call.isLate) await calls.put({ ...call, isLate: true }, number);
    },
    'relaxed',
  );
  if (!(await tryStore(marking))) lateInMemory.add(number);
}

/** Keeps the writes and what they change on the device together or not at all. */
export async function enqueue(
  user: Pick<Call, 'owner' | 'login' | 'pmoId'>,
  writes: readonly QueuedWrite[],
  steps: StoreOps,
): Promise<void> {
  const mayWait = writes.some((write) => write.dependsOn ?? write.keepsOrder);
  const waiting = mayWait ? await queuedCalls(user.owner) : [];
  const rows: Call[] = await Promise.all(
    writes.map(async (write) => ({
      ...user,
      bucket: write.module_name,
      photo: photoOf(write) ? 1 : 0,
      // A photo may take long: it doesn't mark its record as unsent, but itself.
      ...(!photoOf(write) && changedKeys(write)),
      subject: subjectOf(write),
      keepsOrder: write.keepsOrder ?? false,
      ...(write.creates && { creates: write.creates }),
      ...(write.adds && { adds: write.adds }),
      call: await exec('Vault', 'seal', [JSON.stringify(encodeWrite(write))]),
    })),
  );
  const changed = await transact(
    ['calls', 'backups', 'written', ...VALUES],
    'readwrite',
    async (transaction) => {
      const calls = transaction.objectStore('calls');
      const backups = transaction.objectStore('backups');
      const written = transaction.objectStore('written');
      const kept: Hanging[] = [];
      for (const [index, row] of rows.entries()) {
        const write = writes[index]!;
        const others = dependenciesOf(write, [...waiting, ...kept]);
        const dependencies = others.map(({ number }) => number);
        const { keepsOrder = false } = row;
        const ahead = [...waiting, ...kept].filter((one) => keepsOrder && one.keepsOrder);
        const waitsForPhoto = [...others, ...ahead].some((one) => photoOf(one.write));
        const call: Call = {
          ...row,
          ...(dependencies.length > 0 && { after: dependencies }),
          ...(!row.photo && waitsForPhoto && { photo: 2 }),
        };
        const number = await calls.add(call);
        const { call: _, ...backup } = call;
        await backups.put(backup, number);
        kept.push({ number, write, dependencies, keepsOrder });
      }
      const call = kept.findLast(({ write }) => !photoOf(write))?.number;
      const keys = await applyOps(transaction, steps);
      if (call) await Promise.all(keys.map((key) => written.put({ call }, key)));
      return keys;
    },
  );
  announce(changed);
}

/** Whatever names a new record is marked, too. */
function changedKeys({ recordKey, referencedBy }: QueuedWrite): Pick<Call, 'about'> {
  if (!recordKey) return {};
  return { about: referencedBy ? [recordKey, ...referencedBy] : recordKey };
}

type Hanging = Pick<QueuedCall, 'number' | 'write' | 'dependencies' | 'keepsOrder'>;

/**
 * What it has to wait for, of all that was kept before it, and what that waits for itself. What was told anew
 * since is not missed should it be refused.
 */
function dependenciesOf(write: QueuedWrite, earlier: readonly Hanging[]): readonly Hanging[] {
  const counted = earlier.filter((one) => dependsOn(write, one.write));
  const needed = counted.filter((one, place) => {
    const newer = counted.slice(place + 1).flatMap((later) => later.write ?? []);
    return dependsOn(write, withoutOverwritten(one.write!, newer));
  });
  const numbers = new Set(needed.flatMap(({ number, dependencies }) => [number, ...dependencies]));
  return earlier.filter(({ number }) => numbers.has(number));
}

/** In calls, more than are ever made while one read lasts. */
const LONG_AGO = 1000;

/** Forgets which values were changed by calls that were sent long ago: no read can be older. */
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

export interface QueueView {
  /** Whose calls. */
  readonly owner: string;
  /** Those that the others go past for now. */
  readonly skipped: ReadonlyMap<number, unknown>;
  /** There may be little time: all photos go last. */
  readonly photosLast: boolean;
}

/** The one whose turn it is. */
export async function nextCall(view: QueueView): Promise<QueuedCall | undefined> {
  return unsealFound(
    view,
    await transact(['calls'], 'readonly', (transaction) => find(transaction, view)),
  );
}

/** In the order in which they go out, from that of their numbers. */
export function inSendOrder(calls: readonly QueuedCall[]): QueuedCall[] {
  const late = calls.find(({ keepsOrder, isLate }) => keepsOrder && isLate);
  const isLast = ({ number, keepsOrder, isLate }: QueuedCall) =>
    isLate || (keepsOrder && late !== undefined && number > late.number);
  return calls.toSorted((one, other) => Number(isLast(one)) - Number(isLast(other)));
}

export async function queuedCalls(owner: string): Promise<QueuedCall[]> {
  const calls = await allCalls(owner);
  return calls.filter(({ number }) => isNotSkipped(number));
}

/** Those that are passed over included. */
export async function allCalls(owner: string): Promise<QueuedCall[]> {
  const [numbers, rows] = await transact(['calls'], 'readonly', (transaction) => {
    const calls = transaction.objectStore('calls').index('owner');
    return Promise.all([calls.getAllKeys(owner), calls.getAll(owner)]);
  });
  return Promise.all(rows.map((row, index) => unseal(numbers[index]!, row)));
}

interface Removed {
  /** Whether it was still there. */
  readonly removed: boolean;
  /** The one whose turn it is now. */
  readonly next: QueuedCall | undefined;
  /** Whether others than photos are left. */
  readonly isOwing: boolean;
  /** Whether some were refused before. */
  readonly hasRefused: boolean;
}

/** Removes a call. Nothing is written, so that it works on a full disk. */
export async function dequeue(view: QueueView, number: number): Promise<Removed> {
  const { owner } = view;
  unskipCall(number);
  const [removed, , next, owed, refused] = await transact(
    ['calls', 'refused'],
    'readwrite',
    (transaction) => {
      const calls = transaction.objectStore('calls');
      // All asked at once: the queue stands still until they are answered.
      return Promise.all([
        calls.getKey(number),
        calls.delete(number),
        find(transaction, view),
        calls.index('photo').getAllKeys([owner, 0], enough()),
        transaction.objectStore('refused').index('owner').getKey(owner),
      ]);
    },
    // A call that came back would be sent again, and the server knows its number.
    'relaxed',
  );
  return {
    removed: removed !== undefined,
    next: await unsealFound(view, next),
    isOwing: owed.some(isNotSkipped),
    hasRefused: refused !== undefined,
  };
}

type Found = readonly [number: number, call: Call] | undefined;

/** Earlier releases have only kept messages to tenants there. */
const isInOrder = ({ bucket, keepsOrder = bucket === 'tenantcommunication' }: Call) => keepsOrder;

/** A closing that waits for a photo, later messages to tenants, and the log-out stay behind it; nothing else does. */
async function find<N extends StoreNames<Tables>, M extends 'readonly' | 'readwrite'>(
  transaction: Transaction<N | 'calls', M>,
  { owner, skipped, photosLast }: QueueView,
): Promise<Found> {
  const ahead = new Set<number>();
  let photo: Found;
  let latePhoto: Found;
  let isMessageAhead = false;
  let cursor = await transaction.objectStore('calls').index('owner').openCursor(owner);
  for (; cursor; cursor = await cursor.continue()) {
    const { primaryKey: number, value: call } = cursor;
    if (!isNotSkipped(number)) continue;
    const isLast = isLate(number, call);
    const isPutBack = isLast || (photosLast && call.photo === 1);
    const mustWait =
      call.after?.some((one) => ahead.has(one)) || (isMessageAhead && isInOrder(call));
    isMessageAhead ||= isInOrder(call);
    if (isPutBack || skipped.has(number)) ahead.add(number);
    if (mustWait || skipped.has(number)) continue;
    if (isLast) latePhoto ??= [number, call];
    else if (isPutBack) photo ??= [number, call];
    else if (call.bucket !== 'logout' || ahead.size === 0) return [number, call];
  }
  return photo ?? latePhoto;
}

async function unsealFound(line: QueueView, found: Found): Promise<QueuedCall | undefined> {
  const next = found && (await unseal(...found));
  // An older version's end doesn't say which photos it must not go past: those before it go first.
  const isOlderEnd = closesRecord(next?.write) && !next?.write?.dependsOn;
  return isOlderEnd && line.photosLast ? nextCall({ ...line, photosLast: false }) : next;
}

export async function unseal(number: number, row: Call): Promise<QueuedCall> {
  const { call, subject = '', after: dependencies = [] } = row;
  const text = await exec('Vault', 'unseal', [call]);
  const write = text === undefined ? undefined : decodeWrite(JSON.parse(text));
  const outline = write ?? outlineOf(row);
  return {
    number,
    write,
    outline,
    subject,
    dependencies,
    keepsOrder: isInOrder(row),
    isLate: isLate(number, row),
  };
}

function outlineOf({ about, creates, adds }: Call): Outline {
  const [recordKey, ...referencedBy] = [about ?? []].flat();
  return {
    ...(recordKey && { recordKey, referencedBy }),
    ...(creates && { creates }),
    ...(adds && { adds }),
  };
}

export function hasWaitingCalls(owner: string, includePhotos: boolean): Promise<boolean> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const some = await (includePhotos
      ? calls.index('owner').getAllKeys(owner, enough())
      : calls.index('photo').getAllKeys([owner, 0], enough()));
    return some.some(isNotSkipped);
  });
}

/** Whether anybody's changes wait on this device; a log-out is none. */
export function hasChangesOfAnybody(): Promise<boolean> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const calls = transaction.objectStore('calls').index('bucket');
    let cursor = await calls.openKeyCursor(null, 'nextunique');
    while (cursor?.key[1] === 'logout') cursor = await cursor.continue();
    return cursor !== null;
  });
}

/** Whether the server is there, and has not taken one of those that wait. */
export async function hasFailedCalls(owner: string): Promise<boolean> {
  const calls = await transact(['calls'], 'readonly', (transaction) =>
    transaction.objectStore('calls').index('owner').getAll(owner),
  );
  return calls.some(({ noes, troubles, reads, isLate }) => noes ?? troubles ?? reads ?? isLate);
}

/** Of each bucket; a log-out is no work. */
export function countByBucket(owner: string): Promise<Record<Bucket, number>> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const counts = new Map<string, number>(BUCKETS.map((bucket) => [bucket, 0]));
    const calls = transaction.objectStore('calls').index('bucket');
    // Mostly there are none at all, and it is asked again and again.
    let cursor = await calls.openKeyCursor(ofOwner(owner), 'nextunique');
    while (cursor) {
      const [, bucket] = cursor.key;
      if (counts.has(bucket)) counts.set(bucket, await calls.count(cursor.key));
      cursor = await cursor.continue();
    }
    return Object.fromEntries(counts) as Record<Bucket, number>;
  });
}

/** Of an index by owner and something else, texts or lists of them: all that the owner has. */
const ofOwner = (owner: string) => IDBKeyRange.bound([owner, ''], [owner, [[]]]);

/** The keys of the records that have calls waiting, or from which something was made that waits. */
export function recordsWaiting(owner: string): Promise<ReadonlySet<string>> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const found = new Set<string>();
    const calls = transaction.objectStore('calls').index('about');
    let cursor = await calls.openKeyCursor(ofOwner(owner), 'nextunique');
    while (cursor) {
      for (const key of [cursor.key[1]].flat()) found.add(key);
      cursor = await cursor.continue();
    }
    return found;
  });
}
