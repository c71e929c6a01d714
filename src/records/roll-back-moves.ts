/**
 * Who ends a record has it over on this phone at once, and who hands one on, or takes it, finds it in other
 * lists. Where that comes to nothing, the record is read anew, in ON-DEMAND mode too: it is as before on
 * screen, in its lists and among the user's tasks. So is one that was sent once more, and is taken after all.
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
  /** Where those are stored of which that has come to nothing. */
  const unmoved = new Set<string>();
  /** Those that are still to be read anew. */
  const due = new Set<string>();

  onQueue((news) => {
    if ('moves' in news && news.about) {
      if (news.type !== 'sent') unmoved.add(news.about);
      if (unmoved.has(news.about)) due.add(news.about);
    }
    // What was given up before it was sent still stands in its record.
    if (news.type === 'deleted' && news.about && !news.creates) due.add(news.about);
    if (news.type === 'drained') void readDue();
  }, signal);
  onOnline((online) => {
    if (online) void readDue();
  }, signal);

  async function readDue(): Promise<void> {
    for (const key of due) await quietly(readAnew(key));
  }

  async function readAnew(key: string): Promise<void> {
    const all = modules().flatMap(({ records }) => records ?? []);
    const kind = all.find((one) => key.startsWith(one.key('')));
    await kind?.renew(key.slice(kind.key('').length), signal, true);
    await renewList(myTasks.key, loadMyTasks, { isAskedFor: true });
    due.delete(key);
  }

  // The client may have ended before it could ask.
  for (const { call, isSuperseded } of await getRefusedCalls()) {
    if (!movesRecord(call) || isSuperseded || !call?.recordKey) continue;
    unmoved.add(call.recordKey);
    due.add(call.recordKey);
  }
  await readDue();
}
