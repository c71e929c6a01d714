/**
 * Rolls back refused changes. The stored record shows a change at once. If the server refuses it, or its
 * author deletes it from the queue, the record is read again, in ON-DEMAND mode, too: its screen then shows
 * what the server has, and what is entered there once more is sent. If the change is sent again and accepted
 * after all, the record is read once more.
 */
import {
  getRefusedCalls,
  hasCallsInstant,
  isRefusedRecord,
  onQueue,
  unsentRecords,
} from '../core/queue/queue.ts';
import { closesRecord, movesRecord } from '../core/queue/touched-parts.ts';
import { singleFlight } from '../core/single-flight.ts';
import { quietly } from '../sync/engine/failure.ts';
import { keepFresh, renewList } from '../sync/engine/fresh.ts';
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

  async function readDue(): Promise<void> {
    for (const [key, mark] of due) await quietly(readAnew(key, mark));
  }

  async function readAnew(key: string, mark: symbol): Promise<void> {
    // The reply replaces no value that was changed after a call that still waits: it is read again after that.
    const isTooEarly = await hasCallsInstant(true);
    await (key === myTasks.key
      ? renewList(key, loadMyTasks, { always: true, isAskedFor: true })
      : renewByKey(key, signal));
    if (!isTooEarly && due.get(key) === mark) due.delete(key);
  }

  /** The next calls may be tried for minutes, and the network may be gone by then. */
  const readBeforeOthers = singleFlight(async () => {
    if (await hasCallsInstant()) await readDue();
  });

  onQueue((event) => {
    if ('recordKey' in event && event.recordKey) {
      // With its creation, the record itself was deleted.
      const isRecordGone = event.type === 'deleted' && event.creates;
      const isUndone = event.type !== 'sent' && !isRecordGone;
      if (isUndone || rolledBack.has(event.recordKey)) add(event.recordKey, event.moves);
    }
    if (event.type === 'refused') void readBeforeOthers();
  }, signal);

  // The client may have been closed before it could read them.
  for (const { write, isSuperseded } of await getRefusedCalls()) {
    if (write?.recordKey && !isSuperseded) add(write.recordKey, movesRecord(write));
  }
  await keepFresh(readDue, signal, () => true);
}

async function renewByKey(key: string, signal: AbortSignal): Promise<void> {
  // The server has refused to create it: only this device has it.
  const isOnlyHere = await isRefusedRecord(key);
  const status = isOnlyHere && (await statusBeforeClosing(key));
  for (const [, screen] of allScreens()) {
    const beginning = await screen.key('');
    if (!key.startsWith(beginning)) continue;
    const id = key.slice(beginning.length);
    if (!isOnlyHere) await screen.renew(id, signal, { always: true });
    else if (status) await screen.reopen?.(id, status);
  }
}

/** Of a record whose closing was refused, too: no list would have it any more. Undefined while changes wait. */
async function statusBeforeClosing(key: string): Promise<string | undefined> {
  if ((await unsentRecords()).has(key)) return undefined;
  const ofRecord = (await getRefusedCalls()).filter(({ write }) => write?.recordKey === key);
  const closing = ofRecord.find(({ write }) => closesRecord(write));
  return closing?.write?.base?.['status']?.toString();
}
