/** The changes that the server doesn't take: which they are, what it says to them, and what can be done. */
import { CONST } from '../core/constants.ts';
import {
  getCalls,
  onQueue,
  takeRefusedCalls,
  type QueueCallInfo,
  type QueueNews,
} from '../core/queue/queue.ts';
import { messageOf } from '../core/requests/reply.ts';
import { confirm } from '../core/strings/alerts.ts';
import { CHANGES, RECORDS } from '../core/strings/changes.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { transition } from '../kit/pages.ts';

const LONGEST_QUOTE = 60;

/** Comment “Valve shut” for work order 48201. What has no words of its own goes by the server's names. */
export function sayChange({ subTT, fsbmt, call }: QueueCallInfo): string {
  if (!call) return 'A change that this phone can’t read any more';
  const { sr, extMappingJSON, comment, labor_date: day } = call.parameters;
  const quote = comment ? ` “${shorten(String(comment).trim())}”` : '';
  const isSignature = call.enclosed && 'signature' in call.enclosed;
  const change = `${isSignature ? 'Signature' : (CHANGES[fsbmt] ?? (fsbmt || subTT))}${quote}`;
  if (day) return `${change} for ${String(day)}`;
  const kind = RECORDS[subTT];
  if (!kind) return change;
  if (call.creates) return `New ${kind}`;
  if (!sr && !extMappingJSON) return change;
  return `${change} for ${sr ? `${kind} ${String(sr)}` : `the ${kind} made on this phone`}`;
}

const shorten = (text: string) =>
  text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE)}…` : text;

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
    const changes = calls.map((call) =>
      [sayChange(call), messageOf(call.serverResponse ?? '')].filter(Boolean).join(': '),
    );
    const words = [what, ...changes].join('\n');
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
