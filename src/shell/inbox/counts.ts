/** How many tasks and unread messages the user has, on the tabs that lead there. */
import { onSession } from '../../core/session/session.ts';
import { setCount } from '../../kit/tabs.ts';
import { myTasks } from '../../records/my-tasks.ts';
import { watching, type Watched } from '../../records/watch.ts';
import { myMessages } from './my-messages.ts';

/** Keeps them current until the signal ends. */
export function showCounts(signal: AbortSignal): void {
  count('myTasksCount', myTasks, signal);
  count('myMessagesCount', myMessages, signal);
}

function count(id: string, list: Watched<readonly unknown[] | undefined>, signal: AbortSignal) {
  const draw = watching(list, (entries) => setCount(id, entries?.length ?? 0), signal);
  // The server may let them see more since this log-in, or less.
  onSession(() => void draw(), signal);
  void draw();
  signal.addEventListener('abort', () => setCount(id, 0));
}
