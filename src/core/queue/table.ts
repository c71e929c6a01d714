/**
 * The stored queue: one encrypted row for each call. Calls are sent in the order of their numbers, except
 * that a photo that took long is sent last, with what depends on it. Adding, finding and removing a call cost
 * the same however many wait.
 */
import type { StoreNames } from 'idb';
import { device } from '../../device/bridge.ts';
import { PICTURE, transact, type Call, type Tables, type Transaction } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { announce, applyOps, VALUES, type StoreOps } from '../store/store.ts';
import { decodeWrite, encodeWrite } from './older.ts';
import { subjectOf } from './subject.ts';
import { dependsOn, closesRecord, withoutOverwritten } from './touched-parts.ts';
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
  /** A photo that took long: it is sent last. */
  readonly isLate: boolean;
  /** Its author has sent it again, knowing what others have decided since. */
  readonly ignoresConflicts: boolean;
  /** The number by which the server recognizes it. */
  readonly token: number;
}

/** Refused calls that a full disk has no room to move are still in the table, but no longer wait. */
export const isVisible = (number: number) => !unstored.get(number)?.refusal;
/** Among this many calls, at least one is visible. */
const enough = () => unstored.size + 1;

const isLate = (number: number, call: Call) => call.isLate ?? unstored.get(number)?.isLate ?? false;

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

/** Sends a photo or a signature last from now on, also after a restart. */
export const putLast = (number: number) => noteOfCall(number, () => ({ isLate: true }));

/** Stores the calls and what they change on this device in one transaction. */
export async function enqueue(
  user: Pick<Call, 'owner' | 'login' | 'pmoId'>,
  writes: readonly QueuedWrite[],
  ops: StoreOps,
): Promise<void> {
  const mayWait = writes.some((write) => write.dependsOn ?? write.keepsOrder);
  const waiting = mayWait ? await queuedCalls(user.owner) : [];
  const rows = await Promise.all(
    writes.map(async (write) => ({ ...user, ...headerOf(write), call: await seal(write) })),
  );
  const changed = await transact(
    ['calls', 'backups', 'written', ...VALUES],
    'readwrite',
    async (transaction) => {
      const calls = transaction.objectStore('calls');
      const backups = transaction.objectStore('backups');
      const written = transaction.objectStore('written');
      const kept: Earlier[] = [];
      for (const [index, row] of rows.entries()) {
        const write = writes[index]!;
        const { keepsOrder } = row;
        const earlier = [...waiting, ...kept];
        const needed = dependenciesOf(write, earlier);
        const dependencies = needed.map(({ number }) => number);
        const ahead = earlier.filter((one) => keepsOrder && one.keepsOrder);
        const waitsForPicture = [...needed, ...ahead].some((one) => sendsPicture(one.write));
        const call: Call = {
          ...row,
          ...(dependencies.length > 0 && { after: dependencies }),
          ...(!row.photo && waitsForPicture && { photo: PICTURE.other }),
        };
        const number = await calls.add(call);
        const { call: _, ...backup } = call;
        await backups.put(backup, number);
        kept.push({ number, write, dependencies, keepsOrder });
      }
      const call = kept.findLast(({ write }) => !photoOf(write))?.number;
      const keys = await applyOps(transaction, ops);
      if (call) await Promise.all(keys.map((key) => written.put({ call }, key)));
      return keys;
    },
  );
  announce(changed);
}

/** What the queue must know of a call without unsealing it. */
const headerOf = (write: QueuedWrite) => ({
  bucket: write.module_name,
  photo: pictureOf(write),
  // A photo may wait for long, and shows that itself: its record isn't marked as unsent.
  ...(!photoOf(write) && changedKeys(write)),
  subject: subjectOf(write),
  keepsOrder: write.keepsOrder ?? false,
  ...(write.creates && { creates: write.creates }),
  ...(write.adds && { adds: write.adds }),
});

const seal = (write: QueuedWrite) => device.vault.seal(JSON.stringify(encodeWrite(write)));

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

const pictureOf = (write: QueuedWrite) =>
  photoOf(write) ? PICTURE.photo : sendsPicture(write) ? PICTURE.other : PICTURE.none;

/** The records to mark as unsent: the changed one, and those that refer to a new one. */
function changedKeys({ recordKey, referencedBy }: QueuedWrite): Pick<Call, 'about'> {
  if (!recordKey) return {};
  return { about: referencedBy ? [recordKey, ...referencedBy] : recordKey };
}

type Earlier = Pick<QueuedCall, 'number' | 'write' | 'dependencies' | 'keepsOrder'>;

/**
 * The earlier calls that a write depends on, and those that they depend on. What a newer call overwrites
 * anyway is no dependency.
 */
function dependenciesOf(write: QueuedWrite, earlier: readonly Earlier[]): readonly Earlier[] {
  const counted = earlier.filter((one) => dependsOn(write, one.write));
  const needed = counted.filter((one, place) => {
    const newer = counted.slice(place + 1).flatMap((later) => later.write ?? []);
    return dependsOn(write, withoutOverwritten(one.write!, newer));
  });
  const numbers = new Set(needed.flatMap(({ number, dependencies }) => [number, ...dependencies]));
  return earlier.filter(({ number }) => numbers.has(number));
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

/** Whose calls are sent, and which of them later than their turn. */
export interface QueueView {
  readonly owner: string;
  /** Calls that aren't tried again for now: others may overtake them. */
  readonly skipped: ReadonlyMap<number, unknown>;
  /** Sends all photos last, since time may be short. */
  readonly photosLast: boolean;
  /** The only calls that may be sent now; by default, all may. */
  readonly only?: ReadonlySet<number> | undefined;
}

/** The call to send next. */
export async function nextCall(view: QueueView): Promise<QueuedCall | undefined> {
  return unsealFound(
    view,
    await transact(['calls'], 'readonly', (transaction) => find(transaction, view)),
  );
}

/**
 * From the order of their numbers to the order in which they are sent. What depends on a photo, or may not
 * overtake it, follows it.
 */
export function inSendOrder(
  calls: readonly QueuedCall[],
  photosLast: QueueView['photosLast'],
): QueuedCall[] {
  /** By number: 1 for what is sent last, 2 for what is sent after that. */
  const delays = new Map<number, number>();
  let messageDelay = 0;
  for (const { number, write, dependencies, keepsOrder, isLate } of calls) {
    const own = isLate ? 2 : Number(photosLast && photoOf(write) !== undefined);
    const others = dependencies.map((one) => delays.get(one) ?? 0);
    const delay = Math.max(own, ...others, keepsOrder ? messageDelay : 0);
    delays.set(number, delay);
    if (keepsOrder) messageDelay = delay;
  }
  const delayOf = ({ number }: QueuedCall) => delays.get(number)!;
  return calls.toSorted((one, other) => delayOf(one) - delayOf(other));
}

export async function queuedCalls(owner: string): Promise<QueuedCall[]> {
  const calls = await allCalls(owner);
  return calls.filter(({ number }) => isVisible(number));
}

/** Hidden ones included. */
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
  /** The call to send next. */
  readonly next: QueuedCall | undefined;
  /** Nothing but photos is left. */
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
        calls.index('photo').getAllKeys([owner, PICTURE.none], enough()),
        transaction.objectStore('refused').index('owner').getKey(owner),
      ]);
    },
    // If a power cut undoes this, the call is sent again, and the server ignores a number that it knows.
    'relaxed',
  );
  return {
    removed: removed !== undefined,
    next: await unsealFound(view, next),
    isDrained: !changes.some(isVisible),
    hasRefused: refused !== undefined,
  };
}

type Found = readonly [number: number, call: Call] | undefined;

/** Calls of earlier releases don't say so; in that bucket they are all messages. */
const isInOrder = ({ bucket, keepsOrder = bucket === 'tenantcommunication' }: Call) => keepsOrder;

/**
 * The first call in line. All calls may overtake a late photo, except those that depend on it, later messages
 * to tenants if it belongs to one, and the log-out.
 */
async function find<N extends StoreNames<Tables>, M extends 'readonly' | 'readwrite'>(
  transaction: Transaction<N | 'calls', M>,
  { owner, skipped, photosLast, only }: QueueView,
): Promise<Found> {
  /** Calls that others may overtake. */
  const postponed = new Set<number>();
  let photo: Found;
  let latePhoto: Found;
  let isMessageAhead = false;
  let cursor = await transaction.objectStore('calls').index('owner').openCursor(owner);
  for (; cursor; cursor = await cursor.continue()) {
    const { primaryKey: number, value: call } = cursor;
    if (!isVisible(number)) continue;
    const isLast = isLate(number, call);
    const isPostponed = isLast || (photosLast && call.photo === PICTURE.photo);
    const mustWait =
      call.after?.some((one) => postponed.has(one)) || (isMessageAhead && isInOrder(call));
    isMessageAhead ||= isInOrder(call);
    const isSkipped = skipped.has(number) || only?.has(number) === false;
    if (isPostponed || isSkipped) postponed.add(number);
    if (mustWait || isSkipped) continue;
    if (isLast) latePhoto ??= [number, call];
    else if (isPostponed) photo ??= [number, call];
    else if (call.bucket !== 'logout' || postponed.size === 0) return [number, call];
  }
  return photo ?? latePhoto;
}

async function unsealFound(view: QueueView, found: Found): Promise<QueuedCall | undefined> {
  const next = found && (await unseal(...found));
  // A closing that an earlier release has queued doesn't list its photos, so all earlier ones go first.
  const isOlderClosing = closesRecord(next?.write) && !next?.write?.dependsOn;
  return isOlderClosing && view.photosLast ? nextCall({ ...view, photosLast: false }) : next;
}

export async function unseal(number: number, row: Call): Promise<QueuedCall> {
  const {
    call,
    subject = '',
    after: dependencies = [],
    ignoresConflicts = false,
    token = number,
  } = row;
  const text = await device.vault.unseal(call);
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
    ignoresConflicts,
    token,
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
      : calls.index('photo').getAllKeys([owner, PICTURE.none], enough()));
    return some.some(isVisible);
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

/** Whether the server was reached, but has not accepted one of the waiting calls. */
export async function hasFailedCalls(owner: string): Promise<boolean> {
  const calls = await transact(['calls'], 'readonly', (transaction) =>
    transaction.objectStore('calls').index('owner').getAll(owner),
  );
  return calls.some(({ noes, troubles, reads, isLate }) => noes ?? troubles ?? reads ?? isLate);
}

/** Log-outs are not counted. */
export function countByBucket(owner: string): Promise<Record<Bucket, number>> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const counts = new Map<string, number>(BUCKETS.map((bucket) => [bucket, 0]));
    const calls = transaction.objectStore('calls').index('bucket');
    // Usually the queue is empty, and this is called often.
    let cursor = await calls.openKeyCursor(ofOwner(owner), 'nextunique');
    while (cursor) {
      const [, bucket] = cursor.key;
      if (counts.has(bucket)) {
        counts.set(bucket, (await calls.getAllKeys(cursor.key)).filter(isVisible).length);
      }
      cursor = await cursor.continue();
    }
    return Object.fromEntries(counts) as Record<Bucket, number>;
  });
}

/** The range of all rows of an owner, in an index by owner and a second key. */
const ofOwner = (owner: string) => IDBKeyRange.bound([owner, ''], [owner, [[]]]);

/** The store keys of records with waiting calls, or that refer to a new record that waits. */
export function recordsWaiting(owner: string): Promise<ReadonlySet<string>> {
  return transact(['calls'], 'readonly', async (transaction) => {
    const found = new Set<string>();
    const calls = transaction.objectStore('calls').index('about');
    // Only the first call of each record is looked at, unless it may be a hidden one.
    const direction = unstored.size > 0 ? 'next' : 'nextunique';
    let cursor = await calls.openKeyCursor(ofOwner(owner), direction);
    while (cursor) {
      if (isVisible(cursor.primaryKey)) for (const key of [cursor.key[1]].flat()) found.add(key);
      cursor = await cursor.continue();
    }
    return found;
  });
}
