/** The window is called what its page is called: a screen reader says so, and so does the way back. */
const CLIENT = document.title;

let headline: Element | null = null;
const changes = new MutationObserver(write);

/** Until the next page comes on screen, whatever becomes of its headline. */
export function callWindowBy(page: HTMLElement): void {
  changes.disconnect();
  headline = page.querySelector('h1');
  if (headline) changes.observe(headline, { childList: true, characterData: true, subtree: true });
  write();
}

function write(): void {
  const lines = [...(headline?.childNodes ?? [])]
    .filter((node) => !(node instanceof Comment))
    .map(({ textContent }) => textContent!.trim());
  document.title = [...lines.filter(Boolean), CLIENT].join(' – ');
}
