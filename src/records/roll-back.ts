/**
 * Rolls back refused changes. The stored record shows a change at once. If the server refuses it, or its
 * author deletes it from the queue, the record is read again, in ON-DEMAND mode, too: its screen then shows
 * what the server has, and what is entered there once more is sent. If the change is sent again and accepted
 * after all, the record is read once more.
 */
import { getRefusedCalls, hasCallsInstant, isRefusedRecord, onQueue } from '../core/queue/queue.ts';
import { movesRecord } from '../core/queue/touched-parts.ts';
import { onOnline } from '../core/requests/online.ts';
import { quietly } from '../sync/engine/failure.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { loadMyTasks, myTasks } from './my-tasks.ts';
import { allScreens } from './screens.ts';

/** Until the signal ends. */
export async function rollBack(signal: AbortSignal): Promise<void> {
  /** Store keys of the records that had a refused or deleted change. */
  const rolledBack = new Set<string>();
  /** Store keys of what has still to be read again. The mark is new for each change. */
  const due = new Map<string, symbol>();

  function add(key: string, isMoved = false): void {
    rolledBack.add(key);
    due.set(key, Symbol());
    if (isMoved) due.set(myTasks.key, Symbol());
  }

  onQueue((event) => {
    if ('about' in event && event.about) {
      const isForgotten = event.type === 'deleted' && event.creates;
      const isRefused = event.type !== 'sent' && !isForgotten;
      if (isRefused || rolledBack.has(event.about)) add(event.about, event.moves);
    }
    if (event.type === 'drained') void readDue();
  }, signal);
  onOnline((online) => {
    if (online) void readDue();
  }, signal);

  async function readDue(): Promise<void> {
    for (const [key, mark] of due) await quietly(readAnew(key, mark));
  }

  async function readAnew(key: string, mark: symbol): Promise<void> {
    // A reply replaces nothing that was changed after a call that waits, such as one with a late photo.
    const isTooEarly = await hasCallsInstant(true);
    await (key === myTasks.key
      ? renewList(key, loadMyTasks, { isAskedFor: true })
      : renewRecord(key, signal));
    if (!isTooEarly && due.get(key) === mark) due.delete(key);
  }

  // The client may have been closed before it could read them.
  for (const { write, isSuperseded } of await getRefusedCalls()) {
    if (write?.recordKey && !isSuperseded) add(write.recordKey, movesRecord(write));
  }
  await readDue();
}

async function renewRecord(key: string, signal: AbortSignal): Promise<void> {
  // The server has refused to create it: only this device has it.
  if (await isRefusedRecord(key)) return;
  for (const [, screen] of allScreens()) {
    const beginning = await screen.key('');
    if (key.startsWith(beginning)) await screen.renew(key.slice(beginning.length), signal, true);
  }
}
