/**
 * Reads equipment again once a change of it was sent. Otherwise it is only loaded with all equipment of its
 * building, which is rare. The lists of codes are read again when a change was refused or deleted, and once
 * a refused one was sent again: a code that is in use must not seem free.
 */
import { hasCallsInstant, onQueue } from '../core/queue/queue.ts';
import { onOnline } from '../core/requests/online.ts';
import { quietly } from '../sync/engine/failure.ts';

const CODES = 'codes';

export function refreshAfterChanges(): void {
  /** The keys of the equipment to read, and `CODES` for the lists of codes. */
  const due = new Set<string>();

  onQueue((event) => {
    const recordKey = ('recordKey' in event && event.recordKey) || '';
    const isMachine = recordKey.startsWith('equipment_');
    if (isMachine && event.type === 'sent') {
      if (event.deletes) void removeDeleted(event.deletes);
      else due.add(recordKey);
    }
    if ((isMachine || recordKey.startsWith('code_')) && event.type !== 'sent') due.add(CODES);
    if (event.type === 'kept' && event.isSentAgain) due.add(CODES);
    if (isMachine && event.type === 'deleted' && event.creates) void forget(event.creates);
    if (event.type === 'drained') void readDue();
  });
  onOnline((online) => {
    if (online) void readDue();
  });

  /** Removes a record whose creation was deleted. The repository would do so, but may not be loaded yet. */
  async function forget(placeholder: string): Promise<void> {
    const { allEquipment } = await import('./repository.ts');
    await allEquipment.forget(placeholder);
  }

  async function removeDeleted(id: string): Promise<void> {
    const changes = await import('./changes.ts');
    await changes.removeDeleted(id);
  }

  async function readDue(): Promise<void> {
    // Pending changes are sent first.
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
