/**
 * Comes before the client itself. While a release is being copied, a first visit finds some files
 * missing or half there: then this says so, and fetches them anew when the user tries again.
 */
{
  const assets = new URL('assets/', document.baseURI).href;

  /** @param {EventTarget | null} file */
  const addressOf = (file) =>
    file instanceof HTMLScriptElement ? file.src : file instanceof HTMLLinkElement ? file.href : '';

  const tryAgain = async () => {
    const files = document.querySelectorAll(
      'script[src], link[rel$="load"], link[rel="stylesheet"]',
    );
    // The browser would keep the wrong ones for a year.
    const anew = [...files].map((file) => fetch(addressOf(file), { cache: 'reload' }));
    await Promise.allSettled(anew);
    location.reload();
  };

  addEventListener(
    'error',
    (event) => {
      const address = event.filename || addressOf(event.target);
      const words = document.getElementById('notLoaded');
      // Once the client has started, the page has no such message any more.
      if (!words || !address.startsWith(assets)) return;
      words.hidden = false;
      words
        .querySelector('button')
        ?.addEventListener('click', () => void tryAgain(), { once: true });
    },
    true,
  );
}
