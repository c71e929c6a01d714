/**
 * A machine comes with all of its building, and that comes seldom. So one that was changed here is read
 * by itself once its changes have arrived: with its photos, and under the number that it has now. What codes
 * stand for is read where a change has come to nothing: a label that is up after all must not seem free.
 */
import { hasCallsInstant, onQueue } from '../core/queue/queue.ts';
import { onOnline } from '../core/requests/online.ts';
import { quietly } from '../sync/engine/failure.ts';

const CODES = 'codes';

export function followChanges(): void {
  /** Where the machines are stored that are to be read, and `CODES`. */
  const due = new Set<string>();

  onQueue((news) => {
    const about = ('about' in news && news.about) || '';
    const isMachine = about.startsWith('equipment_');
    if (isMachine) due.add(about);
    if ((isMachine || about.startsWith('code_')) && news.type !== 'sent') due.add(CODES);
    if (isMachine && news.type === 'deleted' && news.creates) void forget(news.creates);
    if (news.type === 'drained') void readDue();
  });
  onOnline((online) => {
    if (online) void readDue();
  });

  /** Nothing else hears of it while the code for equipment isn't loaded, as it is once somebody looks at some. */
  async function forget(placeholder: string): Promise<void> {
    const { allEquipment } = await import('./repository.ts');
    await allEquipment.forget(placeholder);
  }

  async function readDue(): Promise<void> {
    // What waits arrives first.
    if (due.size === 0 || (await hasCallsInstant())) return;
    const { renewChanged, renewCodes } = await import('./loaders.ts');
    const keys = [...due];
    due.clear();
    const read = async (key: string) => {
      try {
        await (key === CODES ? renewCodes() : renewChanged(key));
      } catch (error) {
        due.add(key);
        throw error;
      }
    };
    for (const key of keys) await quietly(read(key));
  }
}
