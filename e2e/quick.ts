/**
 * Pages ignore taps while they slide in, and lay out what is below the screen only when the user scrolls
 * there. Journeys are too quick for that, so both are switched off.
 */
import type { BrowserContext } from '@playwright/test';

const AT_ONCE = '* { animation: none !important; content-visibility: visible !important; }';

export async function drawAtOnce(context: BrowserContext): Promise<void> {
  await context.addInitScript((rules) => {
    const style = new CSSStyleSheet();
    style.replaceSync(rules);
    document.adoptedStyleSheets = [style];
  }, AT_ONCE);
}
