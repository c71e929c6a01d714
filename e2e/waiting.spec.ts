/** Nothing holds up what could go, and nothing that waits takes back what the office has entered since. */
import type { Page } from '@playwright/test';
import type { Organization } from '../standin/organization.ts';
import { runUntil } from './clock.ts';
import { expect, test } from './journey.ts';
import { answer, untilDialog } from './screens/dialog.ts';
import { IncidentScreens } from './screens/incidents.ts';
import { LoginScreen } from './screens/login.ts';
import { PhotoScreens } from './screens/photos.ts';
import { WorkOrderScreens } from './screens/work-orders.ts';
import { comments } from './accepted.ts';
import { allUnderWay } from './under-way.ts';

const TECH = 'tech@example.com';
const ON_DEMAND = 'ondemand@example.com';

// The trace fetches what is no picture on its own, which the client's pages may not.
test.use({ expectedErrors: /^Connecting to 'blob:/ });

async function logIn(page: Page, user = TECH): Promise<void> {
  await page.goto('/');
  await new LoginScreen(page).logInOnNewPhone(user);
}

/** Opens one that the user has arrived at: it takes comments. */
async function openOrder(
  page: Page,
  organization: Organization,
  user = TECH,
): Promise<WorkOrderScreens> {
  const screens = new WorkOrderScreens(page);
  await screens.openList('My Work Orders');
  await screens.row(allUnderWay(organization, user)[0]!).click();
  return screens;
}

test('after a restart work goes out although nobody can log in', async ({ page, site }) => {
  const { organization } = site;
  await logIn(page);
  const screens = await openOrder(page, organization);
  // With a service worker active, the client can start again from the phone. It is awaited while
  // the server still runs.
  await page.evaluate(() => navigator.serviceWorker.ready);
  site.stop();
  await screens.comment('Valve is shut');
  await expect(screens.history).toContainText('Valve is shut');

  // Leaving for a blank page ends the client, so the next visit is a real start and not a page
  // that has been waiting.
  await page.goto('about:blank');
  // Set before the server is back, so that the first login after the restart already meets it.
  organization.fail('login', { status: 500 });
  await site.start();
  await page.goto('/');
  await expect.poll(() => comments(organization)).toEqual(['Valve is shut']);
  const logins = organization.journal.filter(({ name }) => name === 'login');
  // The first login is the user's own, the second is tried after the restart and fails. The
  // comment has arrived nonetheless, so its sending does not depend on a new login.
  expect(logins.map(({ outcome }) => outcome)).toEqual(['answered', 'failed']);
});

test('a change that waited takes nothing back when the server can’t say at first what there is', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.clock.install();
  await logIn(page);
  const screens = new IncidentScreens(page);
  const incident = [...organization.incidents.values()].at(-1)!;
  await page.goto(`/?boType=inc&boId=${incident.id}`);
  await expect(screens.top).toContainText(incident.narrative);
  // The phone has the incident as it was before the office's changes below, and its change of the
  // location waits on that footing.
  site.stop();
  await screens.fill({ LOCATION: 'Lobby' });
  await screens.tap('Save Details');
  await expect(screens.history).toContainText('pending');

  organization.changeIncident(incident.id, (one) => {
    one.caseNumber = 'C-17';
    one.policeFile = 'P-4';
  });
  // The assignment stands last in the condition and yields true, so the request that is to fail
  // also leaves a mark. Without it, the test could pass although the phone never asked and never
  // met the 503.
  let isAsked = false;
  organization.fail(
    ({ name, parameters }) =>
      name === 'IncidentList' && parameters.get('sr') === String(incident.id) && (isAsked = true),
    { status: 503 },
    1,
  );
  await site.returnTo(page);
  await expect.poll(() => isAsked).toBe(true);
  // The change may go out only once the phone has learnt how the incident stands now. The clock
  // runs on until it has asked again and sent it.
  await runUntil(page, async () => expect(incident.location).toBe('Lobby'));
  // Only the location was changed on the phone. Sending the other fields along from its old copy
  // would take away both of the office's entries.
  expect(incident).toMatchObject({ caseNumber: 'C-17', policeFile: 'P-4' });
});

const menu = (page: Page) => page.getByRole('navigation').getByRole('button', { name: 'Menu' });
/**
 * "no. 1" is also a part of "no. 10", but each text is looked for in the history before the next
 * is written, so the early check can't be met by the later comment.
 */
const TEN = Array.from({ length: 10 }, (_, index) => `no. ${index + 1}`);

/** A photo, and ten comments after it; the server never answers the photo. Tells when it is on its way. */
async function takeStuckPhoto(page: Page, screens: WorkOrderScreens, organization: Organization) {
  // The condition notes each upload as it matches: `push` returns the new length, 1 for the first,
  // so it always holds. The upload is then held without an answer until `free` is called. The ten
  // comments are written behind it.
  const uploads: URLSearchParams[] = [];
  const free = organization.fail(
    ({ parameters }) => parameters.get('fsbmt') === 'AddDocument' && uploads.push(parameters) > 0,
    'held',
  );
  const photos = new PhotoScreens(page);
  await photos.take('The valve');
  await photos.save();
  for (const text of TEN) {
    await screens.comment(text);
    await expect(screens.history).toContainText(text);
  }
  return { uploads, free };
}

test('a photo that is never answered holds up nothing: not now, not after a restart, nor after a log-out', async ({
  page,
  site,
}) => {
  const { organization } = site;
  await page.clock.install();
  await logIn(page);
  let screens = await openOrder(page, organization);
  const { uploads } = await takeStuckPhoto(page, screens, organization);
  await expect.poll(() => uploads).toHaveLength(1);
  // Twenty seconds on the client's clock are enough for it to stop waiting for the photo. The
  // comments then have to arrive complete and in order.
  await page.clock.runFor('00:20');
  await expect.poll(() => comments(organization)).toEqual(TEN);

  await page.goto('/');
  screens = await openOrder(page, organization);
  await screens.comment('after a restart');
  await expect.poll(() => comments(organization)).toEqual([...TEN, 'after a restart']);

  site.stop();
  await screens.comment('left behind');
  await expect(screens.history).toContainText('left behind');
  await menu(page).click();
  await page.getByRole('button', { name: 'Log Out' }).click();
  await answer(page, 'goes out after your next login');
  await site.start();
  // Somebody else logs in, yet the technician's comment goes out. The photo can't, which is why
  // the dialog names the user who has to come back for it.
  await new LoginScreen(page).logIn('manager@example.com');
  await expect.poll(() => comments(organization).at(-1)).toBe('left behind');
  await untilDialog(page);
  await answer(page, `Please go online or log in as ${TECH}`);
  expect(organization.journal.filter(({ name }) => name === 'logout')).toEqual([]);
});

test('a refresh on demand sends all but a photo that is never answered, and brings the lists', async ({
  page,
  site: { organization },
}) => {
  await page.clock.install();
  await logIn(page, ON_DEMAND);
  const screens = await openOrder(page, organization, ON_DEMAND);
  const { uploads, free } = await takeStuckPhoto(page, screens, organization);
  // For this user nothing is sent by itself: neither the photo nor any comment has reached the
  // server before the first refresh.
  expect(organization.journal.filter(({ fsbmt }) => fsbmt)).toEqual([]);
  await menu(page).click();
  const refresh = page.getByRole('button', { name: 'Refresh' });
  await refresh.click();
  await expect.poll(() => comments(organization)).toEqual(TEN);
  await expect.poll(() => uploads).toHaveLength(1);
  // The photo is still on its way and keeps the dialog open. Cancelling must not lose it, as the
  // second refresh shows by sending it again.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();

  await refresh.click();
  await expect.poll(() => uploads).toHaveLength(2);
  await page.clock.runFor('00:20');
  await expect(page.getByRole('dialog')).toBeHidden();
  // The server answers again from here. Five minutes pass on the client's clock before the third
  // refresh, by which the last upload must have been applied.
  free();
  await page.clock.runFor('05:00');
  await refresh.click();
  await expect
    .poll(() => organization.journal.filter(({ fsbmt }) => fsbmt === 'AddDocument').at(-1)?.outcome)
    .toBe('applied');
});
