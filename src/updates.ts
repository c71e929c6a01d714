/**
 * Updates the client without disturbing anybody. A new version is fetched in the background and takes over
 * when nothing is under way; then the page is loaded again. While photos are being fetched, the browser
 * delays the takeover by minutes. So before it loads again, the page makes sure that the user is still idle.
 */
import { logError } from './core/errors.ts';
import { idleLock } from './idle-lock.ts';
import { hasUnsavedInput } from './kit/drafts.ts';
import { currentPage, pagesBelow } from './kit/pages.ts';
import { isDialogOpen, isIdle } from './kit/idle.ts';
import { isClockRunning } from './timer/keep-time.ts';

const CHECK_EVERY = 5000;

/** A message from the service worker. With a port it asks whether this page is idle. */
interface WorkerMessage {
  readonly trouble?: string;
}

const typed = new Set<HTMLInputElement>();

/** Whether a restart would interrupt the user or lose anything. */
function isUnderWay(): boolean {
  return (
    !isIdle() ||
    isTyping() ||
    hasUnsavedInput() ||
    // Back would no longer lead to them.
    pagesBelow().length > 0 ||
    currentPage() === 'pageLoading' ||
    isDialogOpen() ||
    // A restart would pause the clock.
    isClockRunning()
  );
}

/** `script` is the file that this page has started from. */
export async function keepCurrent(script: string): Promise<void> {
  addEventListener('input', (event) => typed.add(event.target as HTMLInputElement), true);

  const { controller } = navigator.serviceWorker;
  // Other messages are notifications, which have a listener of their own.
  navigator.serviceWorker.addEventListener(
    'message',
    ({ data, ports }: MessageEvent<WorkerMessage>) => {
      if (data.trouble) logError(data.trouble);
      ports[0]?.postMessage(!isUnderWay());
    },
  );
  const policy = window.trustedTypes?.createPolicy('worker', { createScriptURL: (url) => url });
  const url = 'sw.js';
  await navigator.serviceWorker.register((policy?.createScriptURL(url) ?? url) as string, {
    updateViaCache: 'none',
  });
  const worker = await navigator.serviceWorker.ready;

  // On a first visit the page was loaded without a worker.
  const ours = controller ?? worker.active;
  worker.active?.postMessage({ startedFrom: script });

  document.addEventListener('freeze', () => {
    if (isUnderWay()) return;
    // The lock is held until the page wakes up and gets it.
    void navigator.locks.request(idleLock(worker.scope), { mode: 'shared' }, () => {});
  });
  document.addEventListener('visibilitychange', () => {
    // Without a network it fails, and the next time tries again.
    if (!document.hidden) worker.update().catch(() => {});
  });
  const checks = setInterval(() => {
    if (isUnderWay()) return;
    if (ours?.state !== 'redundant') {
      worker.waiting?.postMessage('take over');
      return;
    }
    // Otherwise the next check would reload the page again while it is still starting.
    clearInterval(checks);
    location.reload();
  }, CHECK_EVERY);
}

/** Whether a field on screen holds what somebody typed. */
function isTyping(): boolean {
  for (const field of typed) if (!field.isConnected) typed.delete(field);
  return [...typed].some((field) => field.value !== '' && field.checkVisibility());
}
