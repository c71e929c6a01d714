import type { Group } from '../../core/reads/reads.ts';
import type { Run } from './run.ts';

/** Each transaction takes all that arrived during the one before it; nobody waits for the disk. */
export function writeTogether(run: Run) {
  let waiting: Group[] = [];
  let writing: Promise<void> | undefined;
  let failure: unknown;
  async function writeAll(): Promise<void> {
    try {
      while (waiting.length > 0) {
        const records = waiting;
        waiting = [];
        await run.store(...records);
      }
      writing = undefined;
    } catch (error) {
      failure = error;
    }
  }
  return {
    write(record: Group): void {
      // On a full disk nothing more needs to be read.
      if (failure) throw failure as Error;
      waiting.push(record);
      writing ??= writeAll();
    },
    async done(): Promise<void> {
      await writing;
      if (failure) throw failure as Error;
    },
  };
}
