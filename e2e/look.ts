/**
 * Checks the page on screen for screen readers, keyboards and large text. With `PICTURES=folder` it also
 * saves pictures of the page for a person to look at.
 */
import { fileURLToPath } from 'node:url';
import type { Page } from '@playwright/test';
import { expect } from './journey.ts';

declare const axe: {
  run(options: object): Promise<{
    readonly violations: readonly {
      readonly id: string;
      readonly nodes: readonly { readonly html: string }[];
    }[];
  }>;
};

const { PICTURES } = process.env;
const TABLET = { width: 1024, height: 768 };
const RULES = {
  runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa', 'best-practice'],
  rules: { 'label-content-name-mismatch': { enabled: true } },
};

/** To be called before the first page is opened. */
export async function prepareToLook(page: Page): Promise<void> {
  await page.addInitScript({ path: fileURLToPath(import.meta.resolve('axe-core')) });
}

/**
 * Waits for the page with this headline, and opens all its sections. `state` distinguishes the pictures of a
 * page that is checked more than once.
 */
export async function look(page: Page, headline: string, state = ''): Promise<void> {
  await expect.poll(() => page.title()).toContain(headline);
  const name = [headline, state].filter(Boolean).join(', ').replaceAll('/', ' ');
  const picture = async (ending: string) => {
    if (PICTURES) await page.screenshot({ path: `${PICTURES}/${name}${ending}.png`, scale: 'css' });
  };
  await picture('');
  await page.evaluate(() => {
    for (const section of document.querySelectorAll('details')) section.open = true;
  });
  const phone = page.viewportSize()!;
  await showWhole(page);
  await picture('-whole');
  expect.soft(await page.evaluate(findFaults, RULES), `${name}: not for everybody`).toEqual([]);
  await setTextSize(page, 2);
  expect.soft(await page.evaluate(findCut), `${name}: cut off in large text`).toEqual([]);
  if (PICTURES) {
    await showWhole(page);
    await picture('-large-whole');
    await page.setViewportSize(phone);
    await picture('-large');
  }
  await setTextSize(page, 1);
  if (PICTURES) {
    await page.setViewportSize(TABLET);
    await picture('-tablet');
  }
  await page.setViewportSize(phone);
}

/**
 * Makes the window as high as the page, so that neither header nor footer covers anything. Opened sections
 * may still grow.
 */
async function showWhole(page: Page): Promise<void> {
  await expect(async () => {
    const hidden = await page.evaluate(() => {
      const { scrollHeight, clientHeight } = document.querySelector('.page')!;
      return scrollHeight - clientHeight;
    });
    const { width, height } = page.viewportSize()!;
    await page.setViewportSize({ width, height: height + hidden });
    expect(hidden).toBe(0);
  }).toPass();
}

/** Sets the phone's text size, as a multiple of the usual one. */
async function setTextSize(page: Page, times: number): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Page.setFontSizes', { fontSizes: { standard: 16 * times } });
  await browser.detach();
}

async function findFaults(rules: object): Promise<string[]> {
  const { violations } = await axe.run(rules);
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
}

/**
 * Finds texts that are cut off at an edge, where nobody can scroll. The line of news is meant to be: it shows
 * the beginning of a long message.
 */
function findCut(): string[] {
  const isCut = (words: Range, holder: Element): boolean => {
    const { left, right } = words.getBoundingClientRect();
    for (let box: Element | null = holder; box; box = box.parentElement) {
      const { overflowX } = getComputedStyle(box);
      if (['auto', 'scroll'].includes(overflowX)) return false;
      const edge = box.getBoundingClientRect();
      const isEdge = overflowX !== 'visible' || box === document.body;
      if (isEdge && (left < edge.left - 1 || right > edge.right + 1)) return true;
    }
    return false;
  };
  const cut = [];
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const words = document.createRange();
  while (texts.nextNode()) {
    const { data, parentElement: holder } = texts.currentNode as Text;
    if (!data.trim() || !holder!.checkVisibility() || holder!.closest('.unseen, option, #news'))
      continue;
    words.selectNodeContents(texts.currentNode);
    if (isCut(words, holder!)) cut.push(data.trim());
  }
  return cut;
}
