/**
 * Calls that the server has refused for good, or that this device has lost. They have left the queue, so that
 * others are sent, and stay here until their author sends them again or deletes them.
 */
import { baseWithout, difference, withValues } from './sending/merge.ts';
import { device } from '../../device/bridge.ts';
import type { Parameters } from '../requests/builders.ts';
import { PICTURE, transact, type Tables } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import type { Dependent } from './dependents.ts';
import { emitWriteEvent } from './events.ts';
import {
  queuedCalls,
  allCalls,
  isVisible,
  placesOfFollowers,
  replaceWrites,
  unseal,
  type QueuedCall,
} from './table.ts';
import {
  dependsOn,
  CLOSE,
  closesRecord,
  movesRecord,
  withoutOverwritten,
  onlyAdds,
  touchedParts,
  outdatedParts,
  overwrittenParts,
} from './touched-parts.ts';
import { unstored, type Refusal } from './unstored.ts';
import { createdPlaceholder, neededPlaceholders, photoOf, type QueuedWrite } from './write.ts';

export interface Refused extends QueuedCall, Refusal {
  /** The server has accepted newer changes of all its parts, or of some: sending it again would undo them. */
  readonly isSuperseded: boolean;
  readonly isPartlySuperseded: boolean;
  /** The parts that newer changes have overwritten. */
  readonly overwritten: readonly string[];
}

type Row = Tables['refused']['value'];

/** Moves calls from the queue to the refused ones, in one transaction. */
export async function moveToRefused(calls: readonly QueuedCall[], refusal: Refusal): Promise<void> {
  const { reply = '', isSeen = false, ...rest } = refusal;
  const sealed = await device.vault.seal(reply);
  const moved = transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const waiting = transaction.objectStore('calls');
    const refused = transaction.objectStore('refused');
    for (const { number, outline } of calls) {
      const row = await waiting.get(number);
      if (!row) continue;
      // If it is sent again, its failed tries don't count any more.
      const {
        rejections: _rejections,
        troubles: _troubles,
        failedReads: _failedReads,
        isStuck: _isStuck,
        ...call
      } = row;
      const createdKey = outline.creates && outline.recordKey;
      const { owner } = row;
      await refused.put(
        { ...rest, owner, call, reply: sealed, isSeen, ...(createdKey && { createdKey }) },
        number,
      );
      await waiting.delete(number);
    }
  });
  const isMoved = await tryStore(moved);
  for (const { number } of calls) {
    if (isMoved) unstored.delete(number);
    else unstored.set(number, { refusal });
  }
}

/** For calls that a full disk had no room to move. */
export async function retryMoveToRefused(owner: string): Promise<void> {
  for (const call of await refusedInQueue(owner)) {
    await moveToRefused([call], unstored.get(call.number)!.refusal!);
  }
}

/** Puts calls back into the queue, in their old order and under their old numbers. */
export async function requeue(owner: string, ready: readonly Refused[]): Promise<void> {
  const numbers = ready.map(({ number }) => number);
  const waiting = [...(await queuedCalls(owner)), ...ready];
  const places = placesOfFollowers(waiting.toSorted((one, other) => one.number - other.number));
  await transact(['calls', 'refused', 'written'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const refused = transaction.objectStore('refused');
    // A new number is taken by adding a row and deleting it.
    async function newNumber(call: Row['call']): Promise<number> {
      const number = await calls.add(call);
      await calls.delete(number);
      return number;
    }
    const newRecords = new Set<string>();
    for (const number of numbers) {
      const row = await refused.get(number);
      if (!row) continue;
      const { call, isConflict, createdKey } = row;
      const again =
        isConflict && ({ ignoresConflicts: true, token: await newNumber(call) } as const);
      // A photo is kept on its own, and a new record isn't read anew: both still show what waits.
      const [recordKey = ''] = [call.recordKeys ?? []].flat();
      const isShown = call.picture === PICTURE.photo || newRecords.has(recordKey);
      await calls.put({ ...call, ...again, ...(!isShown && { isSentAgain: true }) }, number);
      await refused.delete(number);
      // The server doesn't have this record, so no read that is under way may replace it: the record is marked
      // as changed just now.
      if (createdKey) {
        newRecords.add(createdKey);
        await transaction.objectStore('written').put({ call: await newNumber(call) }, createdKey);
      }
    }
    // Some may have to follow a picture that waits again.
    for (const [number, place] of places) {
      const call = await calls.get(number);
      if (call) await calls.put({ ...call, ...place }, number);
    }
  });
  for (const number of numbers) unstored.delete(number);
}

/**
 * Deletes waiting and refused calls with their photos, in one transaction: none is sent without its
 * dependencies.
 */
export async function deleteCalls(calls: readonly QueuedCall[]): Promise<void> {
  const numbers = calls.map(({ number }) => number);
  await transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const tables = [transaction.objectStore('calls'), transaction.objectStore('refused')];
    await Promise.all(numbers.flatMap((number) => tables.map((table) => table.delete(number))));
  });
  for (const number of numbers) unstored.delete(number);
  for (const call of calls) {
    const photo = photoOf(call.write);
    if (photo) await device.files.remove(photo);
    emitWriteEvent('deleted', call);
  }
}

export async function allRefused(owner: string): Promise<Refused[]> {
  const [numbers, rows] = await transact(['refused'], 'readonly', (transaction) => {
    const refused = transaction.objectStore('refused').index('owner');
    return Promise.all([refused.getAllKeys(owner), refused.getAll(owner)]);
  });
  const kept = await Promise.all(rows.map((row, index) => unsealRefused(numbers[index]!, row)));
  return [...kept, ...(await refusedInQueue(owner))].toSorted((a, b) => a.number - b.number);
}

/** Those that their author has sent again, and that wait in the queue while their record lacks them. */
export async function sentAgain(owner: string): Promise<Refused[]> {
  const [numbers, rows] = await transact(['calls'], 'readonly', (transaction) => {
    const calls = transaction.objectStore('calls').index('owner');
    return Promise.all([calls.getAllKeys(owner), calls.getAll(owner)]);
  });
  // Unsealing takes long, and the queue may be full of others.
  const calls = await Promise.all(
    rows.flatMap((row, index) => {
      const number = numbers[index]!;
      return row.isSentAgain && isVisible(number) ? unseal(number, row) : [];
    }),
  );
  return calls.map((call) => ({ ...call, ...supersededBy([], call), isWaiting: true }));
}

/** The placeholder ids of everything that these calls create. */
export const createdBy = (calls: readonly QueuedCall[]): ReadonlySet<string> =>
  new Set(calls.flatMap(({ outline }) => createdPlaceholder(outline) ?? []));

/**
 * The refused calls that a closing among these writes depends on. Parts that these or other waiting writes
 * enter anew don't count. Nor does anything if the record itself was refused, since the closing will be, too.
 */
export async function refusedDependencies(
  owner: string,
  writes: readonly QueuedWrite[],
): Promise<readonly Refused[]> {
  const refused = await allRefused(owner);
  const placeholders = createdBy(refused);
  if (
    refused.length === 0 ||
    writes.some((closing) => neededPlaceholders(closing).some((one) => placeholders.has(one)))
  ) {
    return [];
  }
  const newer = [
    ...(await queuedCalls(owner)),
    ...writes.map((write) => ({ number: Infinity, write })),
  ]
    .filter((call) => entersAnew(refused, call))
    .flatMap(({ write }) => write ?? []);
  const isMissed = ({ write, overwritten: parts }: Refused) => {
    if (!write || closesRecord(write)) return false;
    const remaining = withoutOverwritten(write, newer, parts);
    return writes.some((closing) => dependsOn(closing, remaining));
  };
  return refused.filter(isMissed);
}

async function refusedInQueue(owner: string): Promise<Refused[]> {
  if (unstored.size === 0) return [];
  const calls = await allCalls(owner);
  return calls.flatMap((call) => {
    const refusal = unstored.get(call.number)?.refusal;
    return refusal ? { ...call, ...refusal, ...supersededBy([], call) } : [];
  });
}

/** Those that the user hasn't seen. */
export async function unseenRefused(owner: string): Promise<Refused[]> {
  return (await allRefused(owner)).filter(
    ({ number, isSeen }) => !isSeen && !unstored.get(number)?.refusal?.isSeen,
  );
}

/** Call this once the user has read of them: otherwise the next start tells them again. */
export async function markRefusedSeen(numbers: readonly number[]): Promise<void> {
  const isStored = await change(numbers, () => ({ isSeen: true }));
  for (const number of numbers) {
    const refusal = unstored.get(number)?.refusal;
    if (refusal || !isStored) unstored.set(number, { refusal: { ...refusal, isSeen: true } });
  }
}

type Numbered = Pick<QueuedCall, 'number' | 'write'>;

/**
 * A change that was made on top of a refused one needs the `base` from before both. Otherwise the values that
 * were refused would count as unchanged, and the server would never get them.
 */
export async function withRefusedBase(
  owner: string,
  call: Numbered,
): Promise<QueuedWrite | undefined> {
  return call.write?.base ? rebaseOnAccepted(await allRefused(owner), call) : call.write;
}

function rebaseOnAccepted(
  refused: readonly Refused[],
  { number, write }: Numbered,
): QueuedWrite | undefined {
  if (!write?.base || onlyAdds(write)) return write;
  const base = refused.reduceRight((merged, older) => {
    const isPartOfBase = older.number < number && !older.isSuperseded;
    return isPartOfBase ? withoutOlder(merged, write, older) : merged;
  }, write.base);
  return { ...write, base };
}

/** The `base` of a change, without what an older one has left there. */
const withoutOlder = (base: Parameters, write: QueuedWrite, { write: older }: Numbered) =>
  older?.base && overwrittenParts(write, older).length > 0 ? baseWithout(base, older) : base;

/**
 * For calls that their author deletes: later changes were made on top of them, and get the `base` from before.
 * Otherwise a decision would conflict with the deleted one, and what was entered anew would count as unchanged.
 * What a later change only carries along is deleted there, too: it equals its `base`, so the server's value stays.
 */
export async function rebaseWithout(owner: string, deleted: readonly Dependent[]): Promise<void> {
  const rebased = new Map<number, QueuedWrite>();
  for (const { number, write } of [...(await allRefused(owner)), ...(await queuedCalls(owner))]) {
    if (!write?.base || deleted.some((one) => one.number === number)) continue;
    const older = deleted.filter((one) => one.number < number && !one.isSuperseded);
    const before = older.reduceRight((base, one) => withoutOlder(base, write, one), write.base);
    // Whoever closes the record, or saves the same once more, means all that they saw.
    const isAllMeant = closesRecord(write) || isUntouched(write);
    const base = isAllMeant
      ? before
      : withValues(write.base, before, Object.keys(write.decided ?? {}));
    if (difference(base, write.base).length > 0) rebased.set(number, { ...write, base });
  }
  await replaceWrites(rebased);
}

/**
 * Whether a change enters anything anew that was refused, or takes it back. It doesn't if it was saved as it was,
 * which is also what the server has.
 */
const entersAnew = (refused: readonly Refused[], call: Numbered) =>
  [call.write, rebaseOnAccepted(refused, call)].some((write) => write && !isUntouched(write));

/** A removal sends no values that could differ. */
const isUntouched = ({ base, target, deletes }: QueuedWrite) =>
  !deletes && base !== undefined && target !== undefined && difference(target, base).length === 0;

/** Marks older refused calls that this accepted one has overtaken, and the parts that it has outdated. */
export async function markSuperseded(owner: string, call: QueuedCall): Promise<void> {
  const { number, keepsOrder, write } = call;
  const refused = await allRefused(owner);
  if (!write || !entersAnew(refused, call)) return;
  const decided = (movesRecord(write) && write.decided) || {};
  const rebased = new Map<number, QueuedWrite>();
  for (const older of refused) {
    if (older.number > number || !older.write) continue;
    if (keepsOrder && older.keepsOrder) await change([older.number], () => ({ isOvertaken: true }));
    const parts = outdatedParts(write, older.write);
    if (parts.length === 0) continue;
    await change([older.number], (row) => ({
      overwritten: [...new Set([...(row.overwritten ?? []), ...parts])],
    }));
    // Its author knows that they have closed or assigned the record since: it doesn't conflict with that.
    const { base = {}, onConflict } = older.write;
    const known = Object.keys(decided).filter((name) => !onConflict && name in base);
    if (known.length > 0)
      rebased.set(older.number, { ...older.write, base: withValues(base, decided, known) });
  }
  await replaceWrites(rebased);
}

function supersededBy(parts: readonly string[], { write }: QueuedCall) {
  const isAll =
    parts.includes(CLOSE) ||
    (write ? touchedParts(write).every((part) => parts.includes(part)) : false);
  const isSuperseded = parts.length > 0 && isAll;
  return {
    isSuperseded,
    isPartlySuperseded: !isSuperseded && parts.length > 0,
    overwritten: parts,
  };
}

/** False if the disk is full. */
function change(numbers: readonly number[], changes: (row: Row) => Partial<Row>): Promise<boolean> {
  const changing = transact(['refused'], 'readwrite', async (transaction) => {
    const refused = transaction.objectStore('refused');
    for (const number of numbers) {
      const row = await refused.get(number);
      if (row) await refused.put({ ...row, ...changes(row) }, number);
    }
  });
  return tryStore(changing);
}

async function unsealRefused(number: number, row: Row): Promise<Refused> {
  const { call, reply, owner: _, overwritten = [], ...refusal } = row;
  const [unsealed, words = ''] = await Promise.all([
    unseal(number, call),
    device.vault.unseal(reply),
  ]);
  return { ...refusal, ...unsealed, ...supersededBy(overwritten, unsealed), reply: words };
}
