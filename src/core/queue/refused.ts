/**
 * Calls that came to nothing: the server has refused them for good, or the device can't send them any
 * more. They are out of the queue, so that the others go on, and stay on the device with all that
 * belongs to them until the user has them sent once more or deletes them.
 */
import { exec } from '../../device/bridge.ts';
import { transact, type Tables } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { emitWriteEvent } from './events.ts';
import { queuedCalls, allCalls, unskipCall, skipCall, unseal, type QueuedCall } from './table.ts';
import {
  dependsOn,
  CLOSE,
  closesRecord,
  baseWithout,
  withoutOverwritten,
  onlyAdds,
  touchedParts,
  overwrittenParts,
} from './touched-parts.ts';
import { createdPlaceholder, neededPlaceholders, photoOf, type QueuedWrite } from './write.ts';

/** What became of it. */
export interface Refusal {
  /** What the server said. */
  readonly reply?: string;
  /** The HTTP status that came in the place of a reply. */
  readonly status?: number;
  /** Nothing can be sent any more: the device can't read the call, or its photo is gone. */
  readonly isLost?: boolean;
  /** Nobody has to be told. */
  readonly isTold?: boolean;
}

export interface Refused extends QueuedCall, Refusal {
  /** The server has taken newer ones since that tell all of this, or some: it would take them back. */
  readonly isOutdated: boolean;
  readonly isPartlyOutdated: boolean;
  /** Which parts those are. */
  readonly toldAnew: readonly string[];
}

type Row = Tables['refused']['value'];

/** Those that a full disk has no room to set aside; the queue passes them over. */
const unmoved = new Map<number, Refusal>();
/** Nor can it keep that the user has heard of others. */
const seenInMemory = new Set<number>();

/** Takes calls out of the queue and keeps them here, all together. */
export async function moveToRefused(calls: readonly QueuedCall[], refusal: Refusal): Promise<void> {
  const { reply = '', isTold = false, ...rest } = refusal;
  const sealed = await exec('Vault', 'seal', [reply]);
  const moved = transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const waiting = transaction.objectStore('calls');
    const refused = transaction.objectStore('refused');
    for (const { number, outline } of calls) {
      const row = await waiting.get(number);
      if (!row) continue;
      // Should it be sent once more, it gets as much patience as the first time.
      const { noes: _noes, troubles: _troubles, reads: _reads, isLate: _isLate, ...call } = row;
      const owns = outline.creates && outline.recordKey;
      const { owner } = row;
      await refused.put(
        { ...rest, owner, call, reply: sealed, isTold, ...(owns && { owns }) },
        number,
      );
      await waiting.delete(number);
    }
  });
  const isMoved = await tryStore(moved);
  for (const { number } of calls) {
    if (isMoved) unskip(number);
    else {
      unmoved.set(number, refusal);
      skipCall(number);
    }
  }
}

function unskip(number: number): void {
  unmoved.delete(number);
  unskipCall(number);
}

/** There may be room again. */
export async function retryMoveToRefused(owner: string): Promise<void> {
  if (unmoved.size === 0) return;
  for (const call of await refusedInQueue(owner)) {
    await moveToRefused([call], unmoved.get(call.number)!);
  }
}

/** Puts calls back into the queue, in their old order and under their old numbers. */
export async function requeue(numbers: readonly number[]): Promise<void> {
  await transact(['calls', 'refused', 'written'], 'readwrite', async (transaction) => {
    const refused = transaction.objectStore('refused');
    const written = transaction.objectStore('written');
    const last = await written.index('call').openKeyCursor(null, 'prev');
    for (const number of numbers) {
      const row = await refused.get(number);
      if (!row) continue;
      await transaction.objectStore('calls').put(row.call, number);
      await refused.delete(number);
      // What is being read just now knows nothing of the record either.
      if (row.owns) await written.put({ call: (last?.key ?? 0) + 1 }, row.owns);
    }
  });
  for (const number of numbers) {
    unskip(number);
    seenInMemory.delete(number);
  }
}

/** Deletes calls wherever they are, all together and with their photos: none goes out without what it hangs on. */
export async function deleteCalls(calls: readonly QueuedCall[]): Promise<void> {
  const numbers = calls.map(({ number }) => number);
  await transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const tables = [transaction.objectStore('calls'), transaction.objectStore('refused')];
    await Promise.all(numbers.flatMap((number) => tables.map((table) => table.delete(number))));
  });
  for (const number of numbers) unskip(number);
  for (const call of calls) {
    const photo = photoOf(call.write);
    if (photo) await exec('Files', 'remove', [photo]);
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

/** The placeholders of the new records, and of what was added to others, that were refused. */
export async function refusedPlaceholders(owner: string): Promise<ReadonlySet<string>> {
  return new Set(
    (await allRefused(owner)).flatMap(({ outline }) => createdPlaceholder(outline) ?? []),
  );
}

/**
 * What was refused of all that the end among these writes was checked for. What they tell anew, or others
 * that wait, is missed by nobody; nor is what hangs on a refused record, since its end does, too.
 */
export async function refusedDependencies(
  owner: string,
  writes: readonly QueuedWrite[],
): Promise<readonly Refused[]> {
  const refused = await allRefused(owner);
  const placeholders = new Set(refused.flatMap(({ outline }) => createdPlaceholder(outline) ?? []));
  if (
    refused.length === 0 ||
    writes.some((closing) => neededPlaceholders(closing).some((one) => placeholders.has(one)))
  ) {
    return [];
  }
  const waiting = (await queuedCalls(owner)).flatMap(({ write }) => write ?? []);
  const isMissed = ({ write, toldAnew: parts }: Refused) => {
    if (!write || closesRecord(write)) return false;
    const left = withoutOverwritten(write, [...waiting, ...writes], parts);
    return writes.some((end) => dependsOn(end, left));
  };
  return refused.filter(isMissed);
}

async function refusedInQueue(owner: string): Promise<Refused[]> {
  if (unmoved.size === 0) return [];
  const calls = await allCalls(owner);
  return calls.flatMap((call) => {
    const end = unmoved.get(call.number);
    return end ? { ...call, ...end, ...outdatedBy([], call) } : [];
  });
}

/** Those that the user has not heard of. */
export async function unseenRefused(owner: string): Promise<Refused[]> {
  return (await allRefused(owner)).filter(
    ({ number, isTold }) => !isTold && !seenInMemory.has(number),
  );
}

/** To be called once the user has heard of them: a client that ends before tells them at its next start. */
export async function markRefusedSeen(numbers: readonly number[]): Promise<void> {
  for (const number of numbers) {
    const end = unmoved.get(number);
    if (end) unmoved.set(number, { ...end, isTold: true });
  }
  if (!(await change(numbers, () => ({ isTold: true }))))
    for (const number of numbers) seenInMemory.add(number);
}

/**
 * Of a change that tells only what is new in it: with all that the server has refused of the same part, since it
 * was made on top of that.
 */
export async function withRefusedBase(
  owner: string,
  { number, write }: QueuedCall,
): Promise<QueuedWrite | undefined> {
  if (!write?.base || onlyAdds(write)) return write;
  const base = (await allRefused(owner)).reduceRight((merged, older) => {
    const isBelow = older.number < number && !older.isOutdated && older.write?.base !== undefined;
    return isBelow && overwrittenParts(write, older.write!).length > 0
      ? baseWithout(merged, older.write!)
      : merged;
  }, write.base);
  return { ...write, base };
}

/** The server has taken this one: what it tells anew of those that were refused before would be taken back. */
export async function markSuperseded(owner: string, { number, write }: QueuedCall): Promise<void> {
  if (!write) return;
  for (const older of await allRefused(owner)) {
    if (older.number > number || !older.write) continue;
    const parts = overwrittenParts(write, older.write);
    if (parts.length === 0) continue;
    await change([older.number], (row) => ({
      toldAnew: [...new Set([...(row.toldAnew ?? []), ...parts])],
    }));
  }
}

function outdatedBy(parts: readonly string[], { write }: QueuedCall, isPerhaps = false) {
  const isAll =
    parts.includes(CLOSE) ||
    (write ? touchedParts(write).every((part) => parts.includes(part)) : false);
  const isOutdated = parts.length > 0 && isAll;
  return {
    isOutdated,
    isPartlyOutdated: !isOutdated && (parts.length > 0 || isPerhaps),
    toldAnew: parts,
  };
}

/** Whether there was room for it. */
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
  const { call, reply, owner: _, toldAnew: parts = [], isOutdated, ...end } = row;
  const [kept, words = ''] = await Promise.all([
    unseal(number, call),
    exec('Vault', 'unseal', [reply]),
  ]);
  return { ...end, ...kept, ...outdatedBy(parts, kept, isOutdated), reply: words };
}
