/** Tells of the changes that the server doesn't take, and what can be done about them. */
import { CONST } from '../core/constants.ts';
import {
  getCalls,
  onQueue,
  takeRefusedCalls,
  type QueueCallInfo,
  type QueueNews,
} from '../core/queue/queue.ts';
import { confirm } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { transition } from '../kit/pages.ts';
import { sayRefusal } from '../kit/say-change.ts';

const SHOW = 2;

/** Tells the user until the signal ends, each change once. */
export function tellRefusals(signal: AbortSignal): void {
  let tooLarge: string | undefined;

  async function tellRefused(): Promise<void> {
    // Another window may be the one that they look at.
    if (document.hidden) return;
    const calls = await takeRefusedCalls();
    if (calls.length > 0) await tell(STRINGS.REFUSED, calls, STRINGS.REFUSED_STAYS);
  }

  async function tellTooLarge(): Promise<void> {
    const [first] = await getCalls();
    if (!first || first.reqId === tooLarge) return;
    tooLarge = first.reqId;
    await tell(STRINGS.LIMIT_LOW, [first], STRINGS.HOLDS_UP);
  }

  async function tell(what: string, calls: QueueCallInfo[], next: string): Promise<void> {
    const words = [what, ...calls.map(sayRefusal)].join('\n');
    const answer = await confirm(`${words}\n\n${next}`, STRINGS.LATER_SHOW_BUTTONS);
    if (answer === SHOW && !signal.aborted) await transition('pageQueueList');
  }

  onQueue((news: QueueNews) => {
    if (news.type === 'refused') void tellRefused();
    if (news.type === 'stopped' && news.status === CONST.STATUS_LARGE_REQUEST_ENTITY) {
      void tellTooLarge();
    }
  }, signal);
  document.addEventListener('visibilitychange', () => void tellRefused(), { signal });
  void tellRefused();
}
