import { beforeEach, expect, test, vi } from 'vitest';
import { NoRoomForData } from '../core/reads/failure.ts';
import { RequestFailure } from '../core/requests/failure.ts';
import { updatePMO } from '../core/session/session.ts';
import { StorageFailure } from '../device/services.ts';
import { currentPage, goBackOne, jumpTo, pagesBelow, registerPages } from '../kit/pages.ts';
import { startClient } from '../testing/client.ts';
import { aModule } from '../testing/module.ts';
import { open, registerModule, type Opened } from './modules.ts';
import { offerModuleLinks, moduleLink } from './module-links.ts';

declare module '../kit/pages.ts' {
  interface Pages {
    pageTasks: void;
    pageTask: { readonly id: string };
    pageElsewhere: void;
  }
}

const page = (name: string) => async () => ({ markup: `<h1>${name}</h1>` });
registerPages({
  pageMenu: page('Menu'),
  pageTasks: page('Tasks'),
  pageTask: page('Task'),
  pageElsewhere: page('Elsewhere'),
});

/** Answers the id of the record, if the server has it. */
const find = vi.fn<(id: string, signal: AbortSignal) => Promise<string | undefined>>();
registerModule(
  aModule('pms', {
    allowed: ({ showPM }) => showPM,
    records: {
      find,
      alsoOpenedBy: ({ showInspections }) => showInspections,
      page: (id) => ['pageTask', { id }],
      below: ['pageTasks'],
      missing: 'There is no such task.',
    },
  }),
);

beforeEach(async () => {
  find.mockResolvedValue('1');
  await jumpTo('pageMenu', 'pageElsewhere');
});

test('Back leads from a record through the pages of its module, or to where the user was', async () => {
  await startClient({ session: { showPM: true } });
  expect(await open('pms', '1')).toBe('opened');
  expect([...pagesBelow(), currentPage()]).toEqual(['pageMenu', 'pageTasks', 'pageTask']);

  await jumpTo('pageMenu', 'pageElsewhere');
  await open('pms', '1', { backHere: true });
  await goBackOne();
  expect(currentPage()).toBe('pageElsewhere');
});

test('no way leads into a module that the user may not see', async () => {
  offerModuleLinks({ pickTask: async () => undefined }, 'pms');
  await startClient({ session: { showPM: true } });
  expect(moduleLink('pickTask')).toBeDefined();
  await updatePMO({ showPM: false });
  expect(moduleLink('pickTask')).toBeUndefined();
});

test.each<[string, () => Promise<undefined>, Opened, string]>([
  ['there is none', () => Promise.resolve(undefined), 'missing', 'There is no such task.'],
  [
    'there is no network',
    () => Promise.reject(new RequestFailure('offline')),
    'not now',
    'This function requires a network connection.',
  ],
  [
    'the device has no room for it',
    () => Promise.reject(new NoRoomForData(new StorageFailure('full', ''))),
    'not now',
    'This device has no room left for your data. Free some space and try again.',
  ],
])(
  'the user hears why a record can not be opened, and stays: %s',
  async (_, search, expected, words) => {
    const { said } = await startClient({ session: { showPM: true } });
    find.mockImplementation(search);
    expect(await open('pms', '1')).toBe(expected);
    expect(said).toEqual([words]);
    expect(currentPage()).toBe('pageElsewhere');
  },
);

test('whoever goes elsewhere or opens another record meanwhile is not taken away from there', async () => {
  await startClient({ session: { showPM: true } });
  const found = Promise.withResolvers<string>();
  find.mockReturnValueOnce(found.promise).mockReturnValueOnce(found.promise);
  const [first, second] = [open('pms', '1'), open('pms', '2')];
  await expect(first).rejects.toThrow();
  const news = document.getElementById('news')!;
  await vi.waitFor(() => expect(news.innerText).toContain('Getting it from the server'));
  await jumpTo('pageMenu');
  found.resolve('1');
  await expect(second).rejects.toThrow();
  expect(currentPage()).toBe('pageMenu');
  expect(news.innerText).toBe('');
});

test('nothing opens of a module that the user may not see', async () => {
  await startClient({ session: { showPM: false } });
  expect(await open('pms', '1')).toBe('not now');
  expect(await open('timecards', '1')).toBe('not now');
  expect(currentPage()).toBe('pageElsewhere');
});

test('who makes records of a module that they don’t see opens them where another one leads there', async () => {
  await startClient({ session: { showPM: false, showInspections: true } });
  expect(await open('pms', '1')).toBe('not now');
  expect(await open('pms', '1', { backHere: true })).toBe('opened');
  await goBackOne();
  expect(currentPage()).toBe('pageElsewhere');
});
