/** How many tasks and unread messages the user has, on the tabs that lead there. */
import { setCount } from '../../kit/tabs.ts';
import { myTasks } from '../../records/my-tasks.ts';
import { watch, type Watched } from '../../records/watch.ts';
import { myMessages } from './my-messages.ts';

/** Keeps them current until the signal ends. */
export function showCounts(signal: AbortSignal): void {
  count('myTasksCount', myTasks, signal);
  count('myMessagesCount', myMessages, signal);
}

function count(id: string, list: Watched<readonly unknown[] | undefined>, signal: AbortSignal) {
  void watch(list, (entries) => setCount(id, entries?.length ?? 0), signal);
  signal.addEventListener('abort', () => setCount(id, 0));
}
