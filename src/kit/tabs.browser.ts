import { expect, test, vi } from 'vitest';
import { holdElsewhere } from './leaving.ts';
import { currentPage, jumpTo, pagesBelow, registerPages, resetTo, type PageId } from './pages.ts';
import { registerTabs } from './tabs.ts';

declare module './pages.ts' {
  interface Pages {
    pageMyTasks: void;
  }
}

const page = () => Promise.resolve({ markup: '<h1>Page</h1>' });

registerPages({
  pageLogin: async () => ({ markup: '<h1 data-tabs="none">Log In</h1>' }),
  pageMenu: page,
  pageMyTasks: page,
  pageSettings: page,
  pageActivities: page,
});
registerTabs(
  { id: 'tabMain', page: 'pageMenu', label: 'Menu', icon: 'home' },
  { id: 'tabTasks', page: 'pageMyTasks', label: 'My Tasks', icon: 'task' },
  { id: 'tabSettings', page: 'pageSettings', label: 'Settings', icon: 'settings' },
);

type Jump = Parameters<typeof jumpTo>;

test.each<[string, Jump, string, PageId[]]>([
  [
    'A tab is put on the way back',
    ['pageMenu', 'pageActivities'],
    'tabTasks',
    ['pageMenu', 'pageActivities'],
  ],
  ['A tab takes the place of another', ['pageMenu', 'pageSettings'], 'tabTasks', ['pageMenu']],
  [
    'A tab below is gone back to',
    ['pageMenu', 'pageMyTasks', 'pageActivities'],
    'tabTasks',
    ['pageMenu'],
  ],
  ['Home forgets the way back', ['pageMenu', 'pageMyTasks', 'pageActivities'], 'tabMain', []],
])('%s', async (_case, jump, id, below) => {
  await jumpTo(...jump);
  const tab = document.getElementById(id)!;
  tab.click();
  await vi.waitFor(() => expect(tab.ariaCurrent).toBe('page'));
  expect(pagesBelow()).toEqual(below);
});

test('A page with something to lose holds the tabs, also when another lies above it', async () => {
  await jumpTo('pageMenu', 'pageActivities');
  const visit = new AbortController();
  let mayLeave = false;
  holdElsewhere(() => mayLeave, visit.signal);
  const tabs = ['tabSettings', 'tabMain'].map((id) => document.getElementById(id)!);
  const tapAll = async () => {
    for (const tab of tabs) {
      tab.click();
      await vi.waitFor(() => expect(tab.hasAttribute('aria-busy')).toBe(false));
    }
  };
  await tapAll();
  expect(currentPage()).toBe('pageActivities');
  await jumpTo('pageMenu', 'pageActivities', 'pageMyTasks');
  await tapAll();
  expect(currentPage()).toBe('pageMyTasks');
  mayLeave = true;
  await tapAll();
  expect(currentPage()).toBe('pageMenu');
  visit.abort();
});

test('There are no tabs before the user is in', async () => {
  await resetTo('pageMenu');
  expect(document.getElementById('mainTileMenu')!.checkVisibility()).toBe(true);
  await resetTo('pageLogin');
  expect(document.getElementById('mainTileMenu')!.checkVisibility()).toBe(false);
});
