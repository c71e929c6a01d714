/**
 * No thumb is as quick as a journey, and pages count on that: they take no tap while they come in, and
 * lay out what lies below the screen only as it is scrolled there. A journey has them do both at once.
 */
import type { BrowserContext } from '@playwright/test';

const AT_ONCE = '* { animation: none !important; content-visibility: visible !important; }';

export async function comeAtOnce(context: BrowserContext): Promise<void> {
  await context.addInitScript((rules) => {
    const style = new CSSStyleSheet();
    style.replaceSync(rules);
    document.adoptedStyleSheets = [style];
  }, AT_ONCE);
}
