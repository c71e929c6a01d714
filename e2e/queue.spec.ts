/** What must never happen to a user's work on its way to the server, tried on a bare page. */
import type { Page } from '@playwright/test';
import { build } from 'vite';
import { builtClient } from '../standin/web.ts';
import { expect, test as base, type TestSite } from './journey.ts';
import { Phone } from './phone.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';

const test = base.extend<{ order: number; phone: Phone }, { pages: string }>({
  pages: [
    async ({}, use, { workerIndex }) => {
      const outDir = `${process.cwd()}/test-results/pages-${workerIndex}`;
      await build({
        configFile: false,
        root: 'e2e/pages',
        publicDir: `${process.cwd()}/public`,
        logLevel: 'warn',
        build: { outDir, emptyOutDir: true, rolldownOptions: { input: 'e2e/pages/queue.html' } },
      });
      await use(outDir);
    },
    { scope: 'worker' },
  ],

  site: async ({ site, pages }, use) => {
    site.client = builtClient(pages);
    await use(site);
  },

  order: async ({ site }, use) => use(site.organization.workOrdersOf(TECH)[0]!.id),

  phone: async ({}, use, testInfo) => {
    const phone = new Phone(testInfo.outputPath('phone'));
    await use(phone);
    await phone.close();
  },
});

const pageFor = (site: TestSite, user: string, order: number) =>
  `${site.address}/queue.html?user=${user}&order=${order}`;

async function open(page: Page, site: TestSite, order: number, user = TECH): Promise<void> {
  await page.goto(pageFor(site, user, order));
  await expect(page.getByRole('heading')).toHaveText(user);
}

/** Types the comments; each counts once the page says that it is saved. */
async function add(page: Page, ...comments: string[]): Promise<void> {
  for (const comment of comments) {
    await page.getByLabel('Comment', { exact: true }).fill(comment);
    await page.getByRole('button').click();
    await expect(page.getByRole('status')).toHaveText(`Saved ${comment}`);
  }
}

/** Adds a comment that can't be sent; by the time the server is back nobody is there to try again. */
async function leaveBehind(page: Page, site: TestSite, comment: string): Promise<void> {
  site.stop();
  await add(page, comment);
  await page.goto('about:blank');
  await site.start();
}

const numbers = (count: number) => Array.from({ length: count }, (_, index) => `no. ${index + 1}`);

/** The comments that the server holds, the oldest first, each with its author's login. */
function received({ organization }: TestSite): string[] {
  return organization.journal
    .filter(({ fsbmt, outcome }) => fsbmt === 'submitComment' && outcome === 'applied')
    .map(({ user, parameters }) => `${user}: ${parameters.get('comment')}`);
}

const by = (user: string, comments: string[]) => comments.map((comment) => `${user}: ${comment}`);

const queueOf = (page: Page) => page.locator('#queue');

test('a browser killed with a full queue, and again while it sends, loses nothing', async ({
  site,
  order,
  phone,
}) => {
  const comments = numbers(12);
  const address = pageFor(site, TECH, order);
  let page = await phone.open(address);
  await expect(page.getByRole('heading')).toHaveText(TECH);
  site.stop();
  await add(page, ...comments);
  await phone.kill();
  await site.start();
  expect(received(site)).toEqual([]);

  const restore = site.organization.fail(
    ({ parameters }) => parameters.get('comment') === comments[4],
    'held',
  );
  await phone.open(address);
  await expect.poll(() => received(site).length).toBe(4);
  await phone.kill();
  restore();

  page = await phone.open(address);
  await expect(queueOf(page)).toHaveText('All sent');
  await expect(page.getByRole('listitem')).toHaveText(comments);
  expect(received(site)).toEqual(by(TECH, comments));
});

test('a write whose answer was lost is applied once', async ({ site, order, page }) => {
  await page.clock.install();
  await open(page, site, order);
  site.organization.fail('submitComment', 'answer lost', 1);
  await add(page, 'first', 'second');
  await page.clock.runFor('00:30');
  await expect.poll(() => received(site)).toEqual(by(TECH, ['first', 'second']));
  const sent = site.organization.journal.filter(({ fsbmt }) => fsbmt === 'submitComment');
  expect(sent.map(({ outcome }) => outcome)).toEqual(['applied', 'repeated', 'applied']);
});

test('the log-in page of a public network is no answer', async ({ site, order, page }) => {
  await page.clock.install();
  await open(page, site, order);
  const elsewhere = site.address.replace('localhost', '127.0.0.1');
  const { assignee } = site.organization.workOrders.get(order)!;
  const redirect = `${elsewhere}/zadader/servlet/portraits/${assignee!.id}.svg`;
  site.organization.fail('submitComment', { redirect }, 1);
  await add(page, 'first');
  await page.clock.runFor('00:30');
  await expect.poll(() => received(site)).toEqual(by(TECH, ['first']));
  await expect(queueOf(page)).toHaveText('All sent');
});

test('a page about some trouble in the place of the replies swallows nothing', async ({
  site,
  order,
  page,
}) => {
  await page.clock.install();
  await open(page, site, order);
  const repair = site.organization.fail(() => true, { page: '<html>Back at 8 pm</html>' });
  await add(page, 'first');
  await expect(queueOf(page)).toHaveText(/^1 waiting/);
  repair();
  await page.clock.runFor('00:30');
  await expect(queueOf(page)).toHaveText('All sent');
  expect(received(site)).toEqual(by(TECH, ['first']));
});

test('two windows send each write once, one at a time', async ({ site, order, page, context }) => {
  const second = await context.newPage();
  await open(page, site, order);
  await open(second, site, order);
  site.organization.fail('submitComment', { delay: 20 });
  await Promise.all([
    add(page, ...numbers(8)),
    add(second, ...numbers(8).map((comment) => `${comment} again`)),
  ]);
  await expect.poll(() => received(site)).toHaveLength(16);
  const kept = await page.getByRole('listitem').allTextContents();
  expect(kept).toHaveLength(16);
  expect(received(site)).toEqual(by(TECH, kept));
  expect(site.organization.journal.some(({ outcome }) => outcome === 'repeated')).toBe(false);
});

test('a full disk loses no text, and what was kept before is still sent', async ({
  site,
  order,
  page,
}) => {
  const browser = await page.context().newCDPSession(page);
  const quota = { origin: site.address, quotaSize: 500_000 };
  await browser.send('Storage.overrideQuotaForOrigin', quota);
  await page.clock.install();
  await open(page, site, order);
  site.stop();
  await add(page, 'kept');
  const field = page.getByLabel('Comment', { exact: true });
  const tooMuch = 'a long story '.repeat(50_000);
  await field.fill(tooMuch);
  await page.getByRole('button').click();
  await expect(page.getByRole('status')).toHaveText('Not saved, the disk is full');
  await expect(field).toHaveValue(tooMuch);
  await expect(queueOf(page)).toHaveText(/^1 waiting/);

  await site.start();
  await page.clock.runFor('00:30');
  await expect(queueOf(page)).toHaveText('All sent');
  await expect(page.getByRole('listitem')).toHaveText(['kept']);
  expect(received(site)).toEqual(by(TECH, ['kept']));
});

test('sending resumes by itself when the server is back', async ({ site, order, page }) => {
  await page.clock.install();
  await open(page, site, order);
  site.stop();
  await add(page, 'first', 'second');
  await expect(queueOf(page)).toHaveText(/^2 waiting/);
  await site.start();
  await page.clock.runFor('00:30');
  await expect(queueOf(page)).toHaveText('All sent');
  expect(received(site)).toEqual(by(TECH, ['first', 'second']));
});

test('another user’s login first sends what was left, under the name of its author', async ({
  site,
  order,
  page,
}) => {
  await open(page, site, order);
  await leaveBehind(page, site, 'by tech');
  await open(page, site, order, MANAGER);
  await expect(page.locator('#previous')).toHaveText('Sent what the previous user left.');
  await add(page, 'by manager');
  // The page says so until it has seen the new one, too.
  const sent = [`${TECH}: by tech`, `${MANAGER}: by manager`];
  await expect.poll(() => received(site)).toEqual(sent);
});

test('what can’t be sent any more waits for its author', async ({ site, order, page }) => {
  await open(page, site, order);
  await leaveBehind(page, site, 'by tech');
  site.organization.endSessions(TECH);
  await open(page, site, order, MANAGER);
  await expect(page.locator('#previous')).toContainText(`log in as ${TECH}`);
  await add(page, 'by manager');
  await expect.poll(() => received(site)).toEqual([`${MANAGER}: by manager`]);

  await open(page, site, order);
  const sent = [`${MANAGER}: by manager`, `${TECH}: by tech`];
  await expect.poll(() => received(site)).toEqual(sent);
});
