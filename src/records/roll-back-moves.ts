/**
 * Rolls back refused moves. When the user closes or reassigns a record, it moves between lists at once. If
 * the server refuses that, the record is read again, in ON-DEMAND mode, too, and returns to its lists and the
 * user's tasks. If the change is sent again and accepted after all, the record is read once more.
 */
import { getRefusedCalls, onQueue } from '../core/queue/queue.ts';
import { movesRecord } from '../core/queue/touched-parts.ts';
import { onOnline } from '../core/requests/online.ts';
import { quietly } from '../sync/engine/failure.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { modules } from './modules.ts';
import { loadMyTasks, myTasks } from './my-tasks.ts';

/** Until the signal ends. */
export async function rollBackMoves(signal: AbortSignal): Promise<void> {
  /** Store keys of the records whose move was refused or deleted. */
  const unmoved = new Set<string>();
  /** Store keys of the records that have still to be read again. */
  const due = new Set<string>();

  onQueue((event) => {
    if ('moves' in event && event.about) {
      if (event.type !== 'sent') unmoved.add(event.about);
      if (unmoved.has(event.about)) due.add(event.about);
    }
    // The stored record still has the change that the user has deleted from the queue.
    if (event.type === 'deleted' && event.about && !event.creates) due.add(event.about);
    if (event.type === 'drained') void readDue();
  }, signal);
  onOnline((online) => {
    if (online) void readDue();
  }, signal);

  async function readDue(): Promise<void> {
    for (const key of due) await quietly(readAnew(key));
  }

  async function readAnew(key: string): Promise<void> {
    const kinds = modules().flatMap(({ records }) => records ?? []);
    const kind = kinds.find((one) => key.startsWith(one.key('')));
    await kind?.renew(key.slice(kind.key('').length), signal, true);
    await renewList(myTasks.key, loadMyTasks, { isAskedFor: true });
    due.delete(key);
  }

  // The client may have been closed before it could read them.
  for (const { write, isSuperseded } of await getRefusedCalls()) {
    if (!movesRecord(write) || isSuperseded || !write?.recordKey) continue;
    unmoved.add(write.recordKey);
    due.add(write.recordKey);
  }
  await readDue();
}
