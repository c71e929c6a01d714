/**
 * Who ends a record has it over on this phone at once. Where that end comes to nothing, the record is read
 * anew, in ON-DEMAND mode too: it goes on, on screen, in its lists and among the user's tasks. So is one
 * that went on here and is over after all, since its end was sent once more.
 */
import { getRefusedCalls, onQueue } from '../core/queue/queue.ts';
import { isEnd } from '../core/queue/told.ts';
import { onOnline } from '../core/requests/online.ts';
import { getCodes } from '../core/store/codes.ts';
import { quietly } from '../sync/engine/failure.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { modules } from './modules.ts';
import { loadMyTasks, myTasks } from './my-tasks.ts';

/** Until the signal ends. */
export async function followEnds(signal: AbortSignal): Promise<void> {
  /** Where those are stored that are still to be read anew. */
  const due = new Set<string>();

  onQueue((news) => {
    if ('isEnd' in news) void follow(news.about, news.type === 'sent');
    if (news.type === 'drained') void readDue();
  }, signal);
  onOnline((online) => {
    if (online) void readDue();
  }, signal);

  async function follow(key: string | undefined, isOver: boolean): Promise<void> {
    if (!key) return;
    const [code] = await getCodes([key]);
    // Its end has taken the code away. One that has a code was read since, and goes on here.
    const isOverHere = code === undefined;
    if (isOver === isOverHere) return;
    due.add(key);
    await readDue();
  }

  async function readDue(): Promise<void> {
    for (const key of due) await quietly(readAnew(key));
  }

  async function readAnew(key: string): Promise<void> {
    const all = modules().flatMap(({ records }) => records ?? []);
    const kind = all.find((one) => key.startsWith(one.key('')));
    await kind?.renew?.(key.slice(kind.key('').length), signal, true);
    await renewList(myTasks.key, loadMyTasks, { isAskedFor: true });
    due.delete(key);
  }

  // The client may have ended before it could ask.
  for (const { call, isOutdated } of await getRefusedCalls()) {
    if (isEnd(call) && !isOutdated) await follow(call!.about, false);
  }
}
