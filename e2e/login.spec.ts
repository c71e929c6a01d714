/** Into the client and out of it: online, offline, for several users of one phone, at several servers. */
import { cp, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { builtClient } from '../standin/web.ts';
import { expect, openClient, test, TestSite } from './journey.ts';
import { answer } from './screens/dialog.ts';
import { LoginScreen } from './screens/login.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';

const TECH = 'tech@example.com';
const MANAGER = 'manager@example.com';

const menu = (page: Page) => page.locator('#pageMenu');

test('a first login loads the data, and from then on the client opens inside', async ({
  page,
  site,
}) => {
  await page.goto('/');
  await new LoginScreen(page).logIn(TECH);
  const goOn = page.getByRole('button', { name: 'Continue' });
  await goOn.waitFor();
  // A slip of the thumb doesn't lose what has just been loaded.
  await page.goBack();
  await goOn.click();
  await answer(page, 'This version includes bug fixes and performance improvements.');
  await expect(menu(page)).toContainText('Welcome Marcus Hale');
  await expect(page.locator('#loggedUserIcon img')).toBeVisible();
  await expect(page.locator('#liWorkOrders')).toContainText('25 assigned to you');
  await page.evaluate(() => navigator.serviceWorker.ready);

  // The log-in page is not even built.
  await page.reload();
  await expect(menu(page)).toBeVisible();
  await expect(page.locator('#pageLogin')).toHaveCount(0);

  site.stop();
  await page.reload();
  await expect(menu(page)).toContainText('Welcome Marcus Hale');
  await expect(page.locator('#pageLogin')).toHaveCount(0);
});

test('a wrong password lets nobody in', async ({ page, site }) => {
  await page.goto('/');
  const login = new LoginScreen(page);
  const answerIt = site.organization.fail('login', 'late');
  await login.logIn(TECH, 'wrong');
  // Otherwise somebody might correct the name, and get in under the first one.
  await expect(login.user).not.toBeEditable();
  answerIt();
  await answer(page, 'The username or password is not correct.');
  await expect(login.user).toHaveValue(TECH);
  await expect(login.user).toBeEditable();
  await expect(login.button).toBeEnabled();
  await page.reload();
  await expect(login.button).toBeVisible();
});

test('the login button asks for a network', async ({ page, site }) => {
  await openClient(page);
  const login = new LoginScreen(page);
  await expect(login.button).toBeVisible();
  site.stop();
  await login.logIn(TECH);
  await answer(page, 'Offline mode cannot be accessed until an online sync has occurred.');
  await site.start();
  await login.button.click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(menu(page)).toBeVisible();
});

test('who got in offline is out again when the server refuses the password', async ({
  page,
  site,
}) => {
  await page.clock.install();
  await page.goto('/');
  const login = new LoginScreen(page);
  await login.logInOnNewPhone(TECH);
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();
  await page.reload();
  await expect(menu(page)).toBeVisible();

  site.organization.changePassword(TECH, 'new');
  await site.start();
  await page.clock.runFor('00:30');
  await answer(page, 'The username or password is not correct.');
  await expect(login.button).toBeVisible();
  await expect(login.password).toHaveValue('');

  await login.logIn(TECH, 'new');
  await expect(menu(page)).toBeVisible();
});

test('log-out leads back to the login page in every window, for good', async ({
  page,
  context,
  site,
}) => {
  await page.goto('/');
  const login = new LoginScreen(page);
  await login.logInOnNewPhone(TECH);
  const second = await context.newPage();
  await second.goto('/');
  await expect(menu(second)).toBeVisible();

  await page.getByRole('button', { name: 'Log Out' }).click();
  await expect(login.button).toBeVisible();
  await expect(new LoginScreen(second).button).toBeVisible();
  await expect(login.user).toHaveValue('');
  const loggedOut = () => site.organization.journal.some(({ name }) => name === 'logout');
  await expect.poll(loggedOut).toBe(true);
  await page.reload();
  await expect(login.button).toBeVisible();
});

test('what has watched one user is gone before the next one comes, in every window', async ({
  page,
  context,
  site,
}, testInfo) => {
  const folder = testInfo.outputPath('settings');
  await cp('dist', folder, { recursive: true });
  const analytics = { script: 'https://agent.example/agent.js', digest: '', key: '' };
  await writeFile(join(folder, 'config.json'), JSON.stringify({ analytics }));
  site.client = builtClient(folder);
  await context.route('https://agent.example/*', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      headers: { 'Access-Control-Allow-Origin': '*' },
      body: 'globalThis.pendo = { initialize() {}, identify() {} }',
    }),
  );
  await context.route('**/login*', async (route) => {
    const response = await route.fetch();
    const reply = (await response.json()) as object;
    await route.fulfill({ response, json: { ...reply, sendAnalytics: true } });
  });
  const isWatched = (where: Page) => where.evaluate(() => 'pendo' in globalThis).catch(() => true);

  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
  const second = await context.newPage();
  await second.goto('/');
  for (const where of [page, second]) await expect.poll(() => isWatched(where)).toBe(true);
  await page.getByRole('button', { name: 'Log Out' }).click();
  for (const where of [page, second]) {
    await expect.poll(() => isWatched(where)).toBe(false);
    await expect(new LoginScreen(where).button).toBeVisible();
  }
  expect(site.organization.journal.map(({ name }) => name)).toContain('logout');
});

/** Acknowledges the first work order without a network, and logs out. */
async function leaveWorkBehind(page: Page, site: TestSite): Promise<void> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(TECH);
  await page.getByRole('button', { name: 'Work Orders' }).click();
  await page.getByRole('button', { name: 'My Work Orders' }).click();
  await page.getByRole('button', { name: 'Leak' }).first().click();
  site.stop();
  await page.getByRole('button', { name: 'Acknowledge', exact: true }).click();
  await expect(page.getByRole('status')).toContainText('1 change');
  await page.getByRole('navigation').getByRole('button', { name: 'Menu' }).click();

  const logOut = page.getByRole('button', { name: 'Log Out' });
  await logOut.click();
  await answer(page, 'You have 1 transaction in the queue', 'Cancel');
  await logOut.click();
  await answer(page, 'goes out after your next login');
  await expect(new LoginScreen(page).button).toBeVisible();
}

const acknowledgedBy = ({ organization }: TestSite) =>
  organization.journal
    .filter(({ fsbmt, outcome }) => fsbmt === 'acknowledgeTask' && outcome === 'applied')
    .map(({ user }) => user);

test('the next user waits until the work of the previous one is sent', async ({ page, site }) => {
  await leaveWorkBehind(page, site);
  await site.start();
  const goOn = site.organization.fail('acknowledgeTask', 'late');
  await new LoginScreen(page).logIn(MANAGER);
  await expect(page.getByText('The previous user has pending changes.')).toBeVisible();
  goOn();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(menu(page)).toContainText('Welcome Diane Whitaker');
  expect(acknowledgedBy(site)).toEqual([TECH]);
});

test('work that can’t be sent for its author waits for them', async ({ page, site }) => {
  await leaveWorkBehind(page, site);
  await site.start();
  site.organization.endSessions(TECH);
  const login = new LoginScreen(page);
  await login.logIn(MANAGER);
  await answer(page, `Please go online or log in as ${TECH}`);
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(menu(page)).toContainText('Welcome Diane Whitaker');
  await page.getByRole('button', { name: 'Log Out' }).click();
  expect(acknowledgedBy(site)).toEqual([]);

  await login.logIn(TECH);
  await expect(menu(page)).toContainText('Welcome Marcus Hale');
  await expect.poll(() => acknowledgedBy(site)).toEqual([TECH]);
});

test('support can point the client at another server, where its data starts anew, and back', async ({
  page,
  site,
}) => {
  const other = new TestSite({ seed: 2 });
  await other.start();
  const { client } = site;
  site.client = async (request, response) => {
    if (request.url !== '/config.json') return client(request, response);
    response.end(JSON.stringify({ defaultEndpoint: site.address, endpoints: [other.address] }));
  };
  await page.goto('/');
  const login = new LoginScreen(page);
  await login.logInOnNewPhone(TECH);
  await page.getByRole('button', { name: 'Log Out' }).click();

  await login.chooseEndpoint(other.address);
  await login.logInFirst(TECH);
  await expect(menu(page)).toBeVisible();
  expect(other.organization.journal.some(({ name }) => name === 'GetBuildingList')).toBe(true);
  await page.getByRole('button', { name: 'Settings' }).click();
  await expect(page.getByText(`Endpoint : ${other.address}`)).toBeVisible();

  // The choice outlives a restart.
  await page.reload();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await expect(login.button).toBeVisible();
  await page.reload();
  const { journal } = other.organization;
  const before = journal.length;
  await login.logIn(TECH);
  await expect(menu(page)).toBeVisible();
  await expect.poll(() => journal.slice(before).some(({ user }) => user === TECH)).toBe(true);

  await page.getByRole('button', { name: 'Log Out' }).click();
  await login.chooseEndpoint(site.address);
  await login.logIn(TECH);
  await page.getByRole('button', { name: 'Settings' }).click();
  await expect(page.getByText(`Endpoint : ${site.address}`)).toBeVisible();
  other.stop();
});

test('on a slow phone the next user sees nothing of the last one, not for a moment', async ({
  page,
  site,
}) => {
  await page.goto('/');
  const screen = new LoginScreen(page);
  await screen.logInOnNewPhone('tech@example.com');
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.rows.first().click();
  await expect(screens.summary).toBeVisible();
  const seen = site.organization.workOrdersOf('tech@example.com').map(({ details }) => details);

  const browser = await page.context().newCDPSession(page);
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.locator('#mainTileMenuMain').click();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await expect(screen.button).toBeVisible();
  // Whatever is drawn from now on is looked at, however short it lasts.
  await page.evaluate(() => {
    const texts: string[] = [];
    Object.assign(window, { texts });
    const look = () => texts.push(document.querySelector('#pages')!.textContent);
    new MutationObserver(look).observe(document.body, {
      childList: true,
      subtree: true,
      characterData: true,
    });
    look();
  });
  await screen.logInFirst('vendor@example.com');
  await screens.openList('My Work Orders');
  await screens.rows.first().click();
  await expect(screens.summary).toBeVisible();
  const drawn = await page.evaluate(() => (window as never as { texts: string[] }).texts.join());
  expect(drawn).toContain('Welcome');
  expect(seen.filter((details) => drawn.includes(details))).toEqual([]);
  expect(drawn).not.toContain('Marcus');
});
