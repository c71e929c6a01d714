/** Shows how much of the user's work is not sent yet. */
import { CONST } from '../core/constants.ts';
import { modes, onMode } from '../core/modes.ts';
import { onQueue } from '../core/queue/queue.ts';
import { isOnline, onOnline } from '../core/requests/online.ts';
import { getPMO } from '../core/session/session.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { say, showSending } from '../kit/news.ts';
import { transition } from '../kit/pages.ts';
import { countUnsent } from '../sync/counters.ts';
import { checkForServerUpdates } from '../sync/on-demand/check.ts';

export function sayUnsent(count: number): string {
  return `${STRINGS.YOU_HAVE}${count}${count === 1 ? STRINGS.TRANS_IN_QUEUE : STRINGS.MANY_TRANS_IN_QUEUE}`;
}

const isOnDemand = () => getPMO().syncMode === 'ON-DEMAND';

/** For a user who logs out. */
export function sayKept(count: number): readonly string[] {
  if (count === 0) return [];
  const next = isOnDemand() ? 'You can send it' : 'It goes out';
  return [
    `${sayUnsent(count)}.`,
    `Unsent work is safe on this phone. ${next} after your next login.`,
  ];
}

const sendAll = () => checkForServerUpdates('all', { upAndDown: true });

/** Shows the unsent work below the page until the signal ends, except for what is sent within a second. */
export function showUnsent(signal: AbortSignal): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether the user has seen changes wait without a network: they are told when the last one is sent. */
  let isAwaited = false;
  const draw = async () => {
    timer = undefined;
    const waiting = await countUnsent();
    if (signal.aborted) return;
    const openSwitch = modes.emulatedOffline ? () => transition('pageSettings') : undefined;
    const send = isOnDemand() ? sendAll : undefined;
    showSending({ isOffline: !isOnline(), waiting, openSwitch, send });
    if (!isOnline()) isAwaited = waiting > 0;
    else if (isAwaited && waiting === 0) {
      isAwaited = false;
      say('All sent');
    }
  };
  const drawSoon = () => {
    timer ??= setTimeout(() => void draw(), CONST.SECOND);
  };
  onQueue(({ type }) => {
    if (type === 'refused' || type === 'deleted') isAwaited = false;
    drawSoon();
  }, signal);
  onOnline(drawSoon, signal);
  onMode(drawSoon, signal);
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    showSending({ isOffline: false, waiting: 0 });
  });
  void draw();
}
