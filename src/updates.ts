/**
 * Keeps the client current at nobody's cost: a new version is fetched behind the scenes and waits
 * until nothing is being typed and no finger is on the screen; then the client starts again on it.
 */
const CHECK_EVERY = 5000;

const typed = new Set<HTMLInputElement>();
let touched = 0;

/** `isBusy` tells of whatever else a fresh start would spoil. */
export async function keepCurrent(isBusy: () => boolean): Promise<void> {
  addEventListener('input', (event) => typed.add(event.target as HTMLInputElement), true);
  for (const touch of ['pointerdown', 'keydown']) {
    addEventListener(touch, () => (touched = Date.now()), { capture: true, passive: true });
  }

  const policy = window.trustedTypes?.createPolicy('worker', { createScriptURL: (url) => url });
  const url = 'sw.js';
  await navigator.serviceWorker.register((policy?.createScriptURL(url) ?? url) as string, {
    updateViaCache: 'none',
  });
  const worker = await navigator.serviceWorker.ready;

  document.addEventListener('visibilitychange', () => {
    // Without an answer from the server there is nothing new.
    if (!document.hidden) worker.update().catch(() => {});
  });
  setInterval(() => {
    if (!worker.waiting || isTyping() || isBusy() || Date.now() - touched < CHECK_EVERY) return;
    navigator.serviceWorker.addEventListener('controllerchange', startAgain);
    worker.waiting.postMessage('take over');
  }, CHECK_EVERY);
}

function startAgain(): void {
  location.reload();
}

/** Whether a field on screen holds what somebody typed. */
function isTyping(): boolean {
  for (const field of typed) if (!field.isConnected) typed.delete(field);
  return [...typed].some((field) => field.value !== '' && field.checkVisibility());
}
