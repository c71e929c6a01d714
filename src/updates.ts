/**
 * Keeps the client current at nobody's cost: a new version is fetched behind the scenes and waits
 * until nothing is under way; then it takes over, and the client starts again on it. While photos
 * come the browser lets it do so only minutes later, and by then the user may be at work again.
 */
import { logError } from './core/errors.ts';
import { hasUnsavedInput } from './kit/drafts.ts';
import { currentPage, pagesBelow } from './kit/pages.ts';
import { isDialogOpen, isIdle } from './kit/idle.ts';
import { isClockRunning } from './timer/keep-time.ts';

const CHECK_EVERY = 5000;

/** What the worker tells of itself. With a port it asks whether this page is idle. */
interface News {
  readonly trouble?: string;
}

const typed = new Set<HTMLInputElement>();

/** All that a fresh start would spoil. */
function isUnderWay(): boolean {
  return (
    !isIdle() ||
    isTyping() ||
    hasUnsavedInput() ||
    // The way back would be lost.
    pagesBelow().length > 0 ||
    currentPage() === 'pageLoading' ||
    isDialogOpen() ||
    // It would be paused.
    isClockRunning()
  );
}

/** `script` is the file that this page has started from. */
export async function keepCurrent(script: string): Promise<void> {
  addEventListener('input', (event) => typed.add(event.target as HTMLInputElement), true);

  const { controller } = navigator.serviceWorker;
  // It also brings notifications, which others listen to.
  navigator.serviceWorker.addEventListener('message', ({ data, ports }: MessageEvent<News>) => {
    if (data.trouble) logError(data.trouble);
    ports[0]?.postMessage(!isUnderWay());
  });
  const policy = window.trustedTypes?.createPolicy('worker', { createScriptURL: (url) => url });
  const url = 'sw.js';
  await navigator.serviceWorker.register((policy?.createScriptURL(url) ?? url) as string, {
    updateViaCache: 'none',
  });
  const worker = await navigator.serviceWorker.ready;

  // On a first visit none has served the page yet.
  const ours = controller ?? worker.active;
  worker.active?.postMessage({ startedFrom: script });

  document.addEventListener('visibilitychange', () => {
    // Without an answer from the server there is nothing new.
    if (!document.hidden) worker.update().catch(() => {});
  });
  const checks = setInterval(() => {
    if (isUnderWay()) return;
    if (ours?.state !== 'redundant') {
      worker.waiting?.postMessage('take over');
      return;
    }
    // A start can take longer than until the next check, which would begin it anew for ever.
    clearInterval(checks);
    location.reload();
  }, CHECK_EVERY);
}

/** Whether a field on screen holds what somebody typed. */
function isTyping(): boolean {
  for (const field of typed) if (!field.isConnected) typed.delete(field);
  return [...typed].some((field) => field.value !== '' && field.checkVisibility());
}
