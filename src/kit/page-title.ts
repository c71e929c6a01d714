/**
 * Gives the window the title of its page, for screen readers and the browser's history, and moves the focus
 * to the page's headline.
 */
/** Before the first page has come. */
let clientName: string | undefined;

let headline: HTMLElement | null = null;
/** Whether the headline gets the focus as soon as it has text. */
let isAwaited = false;
let changes: MutationObserver | undefined;
const isEmpty = () => !headline?.textContent?.trim();

/** Takes the title from this page's headline, and follows it until another page comes on screen. */
export function callWindowBy(page: HTMLElement): void {
  clientName ??= document.title;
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
  // The user may have moved on to a control meanwhile.
  if (document.activeElement === document.body) beginAtHeadline();
}

/** Screen readers and keyboards begin there. An empty headline gets the focus once it has text. */
export function beginAtHeadline(): void {
  isAwaited = isEmpty();
  if (!isAwaited) headline!.focus({ preventScroll: true });
}

function write(): void {
  const lines = [...(headline?.childNodes ?? [])]
    .filter((node) => !(node instanceof Comment))
    .map(({ textContent }) => textContent!.trim());
  document.title = [...lines.filter(Boolean), clientName].join(' – ');
}
