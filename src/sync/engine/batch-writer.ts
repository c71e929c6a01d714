/**
 * Stores records while a run reads others. Each transaction takes all that has arrived during the one before
 * it, since many small transactions would cost more than the data; nobody waits for the disk.
 */
import type { Group } from '../../core/reads/reads.ts';
import type { Run } from './run.ts';

export function batchWriter(run: Run) {
  let pending: Group[] = [];
  let last = Promise.resolve();
  /** The transaction that will take what is pending. */
  let next: Promise<void> | undefined;
  let failure: unknown;
  async function writePending(): Promise<void> {
    const groups = pending;
    pending = [];
    next = undefined;
    if (failure) return;
    try {
      await run.store(...groups);
    } catch (error) {
      failure = error;
    }
  }
  return {
    /** Throws once a transaction has failed, as on a full disk: reading on would be useless. */
    write(group: Group): void {
      if (failure) throw failure as Error;
      pending.push(group);
      next ??= last = last.then(writePending);
    },
    /** Resolves when all that was given so far is stored, or a transaction has failed. */
    written: () => last,
    /** The same, but throws if a transaction has failed. */
    async done(): Promise<void> {
      await last;
      if (failure) throw failure as Error;
    },
  };
}
