/**
 * What an employee waits for who reports ten kinds of time a day, with 24 months of it on the phone
 * and the processor slowed four times. The baselines are the longest waits that we accept.
 */
import { dateOf, TIME_TYPES } from '../standin/data/time-cards.ts';
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import { figure, median } from './figure.ts';
import type { Bench } from './main.ts';
import { logIn, openSlowly, wait } from './user.ts';

const MONTHS = 24;
const ROUNDS = 9;
const SECOND_DAY = '#weekTableTCrd > :nth-child(2)';

export const bench: Bench = async ({ context }) => {
  const organization = createOrganization({ timeCardMonths: MONTHS });
  const card = organization.timeCardOf('tech@example.com');
  const entries = TIME_TYPES.map((type) => ({ type, hours: 0.75, comment: 'As every day' }));
  const today = new Date();
  for (let back = 1; back < MONTHS * 30; back++) {
    const day = new Date(today.getFullYear(), today.getMonth(), today.getDate() - back);
    const date = dateOf(day);
    card.set(date, { date, entries, status: '', reason: '', code: 0 });
  }
  const site = await openSite(organization, builtClient('dist'));
  await logIn(context, site.address);
  site.close();

  const page = await openSlowly(context, site.address);
  await page.waitForSelector('#liTimeCards');
  const [cards, days, saves]: [number[], number[], number[]] = [[], [], []];
  for (let round = 0; round <= ROUNDS; round++) {
    cards.push(await wait(page, '#liTimeCards', '#dateName'));
    days.push(await wait(page, SECOND_DAY, `${SECOND_DAY}[aria-pressed="true"]`));
    await page.fill('#tv21 input', String(1 + round));
    saves.push(await wait(page, '#btnSaveTCard', '#timeDetailsSection1 header:not(:has(.badge))'));
    await wait(page, '#btnBackToMenuFromTimeCards', '#liTimeCards');
  }
  await page.close();
  return [
    figure('Opening the time card', 'ms', median(cards), 200),
    figure('Tap on a day to its hours', 'ms', median(days), 100),
    figure('Tap on Save to the saved day', 'ms', median(saves), 100),
  ];
};
