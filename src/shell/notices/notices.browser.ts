import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { loadConfig } from '../../core/session/config.ts';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { greet } from './greet.ts';
import { askForRating } from './rating.ts';
import { offerUpgrade } from './upgrade.ts';

const DAY = 24 * 3_600_000;
const NOW = Date.UTC(2027, 0, 1);
const UPGRADE = {
  upgradeAvailable: 'true',
  upgradeMsg: 'Version 5 is here',
  upgradeLink: 'https://store.example/vantro',
};

/** The button that the user presses next, and the addresses that were opened outside the client. */
let press: number;
let opened: string[];

beforeEach(() => {
  vi.setSystemTime(NOW);
  onTestFinished(() => void vi.useRealTimers());
  press = 0;
  opened = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    opened.push(this.href);
  });
  onTestFinished(() => void vi.restoreAllMocks());
});

const daysLater = (days: number) => vi.setSystemTime(NOW + days * DAY);

test('an upgrade is offered at every log-in, and a week after it was put off', async () => {
  const { said } = await startClient({ session: UPGRADE, press: () => press });
  for (press of [0, 2, 1]) expect(await offerUpgrade()).toBe(true);
  expect(opened).toEqual([UPGRADE.upgradeLink]);
  daysLater(6.9);
  expect(await offerUpgrade()).toBe(false);
  daysLater(7);
  expect(await offerUpgrade()).toBe(true);
  expect(new Set(said)).toEqual(new Set(['Version 5 is here']));
});

test('without a link there is nothing to offer', async () => {
  const { said } = await startClient({ session: { ...UPGRADE, upgradeLink: '' } });
  expect(await offerUpgrade()).toBe(false);
  expect(said).toEqual([]);
});

test.each([
  ['no store', { platform: 'android', fromStore: false }, 0],
  ['a store without a page', { platform: 'ios', fromStore: true }, 0],
  ['a store with one', { platform: 'android', fromStore: true }, 1],
] as const)('who has the client from %s is asked for a rating %j', async (_, facts, times) => {
  vi.stubGlobal('fetch', async () =>
    Response.json({ storePages: { android: 'https://store.example/rate' } }),
  );
  await loadConfig();
  const { said } = await startClient({ facts, press: () => press });
  await askForRating();
  daysLater(29.9);
  await askForRating();
  expect(said).toHaveLength(0);
  daysLater(30);
  await askForRating();
  expect(said).toHaveLength(times);
});

test('a reminder comes a day later, and after a yes or a no nobody asks again', async () => {
  const facts = { platform: 'android', fromStore: true } as const;
  for (const [answer, pages] of [
    [1, ['https://store.example/rate']],
    [3, []],
  ] as const) {
    daysLater(0);
    opened = [];
    const { said } = await startClient({ facts, press: () => press });
    await askForRating();
    daysLater(30);
    press = 2;
    await askForRating();
    daysLater(30.9);
    await askForRating();
    expect(said).toHaveLength(1);
    daysLater(31);
    press = answer;
    await askForRating();
    daysLater(400);
    await askForRating();
    expect(said).toHaveLength(2);
    expect(opened).toEqual(pages);
  }
});

test('whoever logs in while they work hears of it at the menu, once', async () => {
  registerPages({
    pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
    pageSettings: async () => ({ markup: '<h1>Settings</h1>' }),
  });
  const { said } = await startClient({ session: UPGRADE });
  await resetTo('pageSettings');
  const here = new AbortController();
  void greet(here.signal);
  void greet(here.signal);
  expect(said).toEqual([]);
  await resetTo('pageMenu');
  await vi.waitFor(() => expect(said).toHaveLength(1));
  here.abort();
});
