/** The window is called what its page is called: a screen reader says so, and so does the way back. */
/** Before the first page has come. */
let client: string | undefined;

let headline: HTMLElement | null = null;
/** Reading starts there as soon as it has words. */
let isAwaited = false;
let changes: MutationObserver | undefined;
const isEmpty = () => !headline?.textContent?.trim();

/** Until the next page comes on screen, whatever becomes of its headline. */
export function callWindowBy(page: HTMLElement): void {
  client ??= document.title;
  changes?.disconnect();
  changes = new MutationObserver(follow);
  headline = page.querySelector('h1');
  isAwaited = false;
  if (headline) changes.observe(headline, { childList: true, characterData: true, subtree: true });
  write();
}

function follow(): void {
  write();
  if (!isAwaited || isEmpty()) return;
  isAwaited = false;
  // Who has gone on meanwhile isn't taken back.
  if (document.activeElement === document.body) beginAtHeadline();
}

/** An empty headline would tell nobody where they are: one that is filled later gets the focus then. */
export function beginAtHeadline(): void {
  isAwaited = isEmpty();
  if (!isAwaited) headline!.focus({ preventScroll: true });
}

function write(): void {
  const lines = [...(headline?.childNodes ?? [])]
    .filter((node) => !(node instanceof Comment))
    .map(({ textContent }) => textContent!.trim());
  document.title = [...lines.filter(Boolean), client].join(' – ');
}
