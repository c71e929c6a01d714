/**
 * Browsers freeze a window in the background, on phones after a minute. Until the user comes back, nothing
 * happens there any more, but for messages from other windows. What it still holds then, such as a
 * transaction or a lock, would block all other windows for as long. So whoever holds such a thing lets go of
 * it when `frozen()` aborts.
 */
let freezing = new AbortController();
let awakening = Promise.resolve();

/** Aborts when the browser freezes this window. */
export function frozen(): AbortSignal {
  return freezing.signal;
}

/** Resolves at once, or when a frozen window wakes up. */
export function awake(): Promise<void> {
  return awakening;
}

// Tests in Node have no document, and no such windows.
const page = globalThis.document as Document | undefined;
page?.addEventListener('freeze', () => {
  awakening = new Promise((resolve) => {
    const wake = () => {
      freezing = new AbortController();
      resolve();
    };
    page.addEventListener('resume', wake, { once: true });
  });
  freezing.abort();
});
