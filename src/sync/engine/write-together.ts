import type { Group } from '../../core/reads/reads.ts';
import type { Run } from './run.ts';

/** Each transaction takes all that arrived during the one before it; nobody has to wait for the disk. */
export function writeTogether(run: Run) {
  let waiting: Group[] = [];
  let last = Promise.resolve();
  /** The transaction that takes what waits. */
  let next: Promise<void> | undefined;
  let failure: unknown;
  async function writeAll(): Promise<void> {
    const records = waiting;
    waiting = [];
    next = undefined;
    if (failure) return;
    try {
      await run.store(...records);
    } catch (error) {
      failure = error;
    }
  }
  return {
    write(record: Group): void {
      // On a full disk nothing more needs to be read.
      if (failure) throw failure as Error;
      waiting.push(record);
      next ??= last = last.then(writeAll);
    },
    /** Done once all is stored that was given so far, or nothing can be. */
    written: () => last,
    async done(): Promise<void> {
      await last;
      if (failure) throw failure as Error;
    },
  };
}
