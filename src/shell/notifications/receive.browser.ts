import { beforeAll, beforeEach, expect, test } from 'vitest';
import { getPMO } from '../../core/session/session.ts';
import { endStay } from '../../core/session/stay.ts';
import { commit } from '../../core/store/store.ts';
import { provide } from '../../device/bridge.ts';
import type { PushMessage } from '../../device/services.ts';
import { webPush } from '../../device/web/push.ts';
import { holdBack } from '../../kit/leaving.ts';
import {
  currentPage,
  goBackOne,
  jumpTo,
  pagesBelow,
  registerPages,
  resetTo,
} from '../../kit/pages.ts';
import { registerModule } from '../../records/modules.ts';
import { countDownloads, refreshCounters } from '../../sync/counters.ts';
import { startClient } from '../../testing/client.ts';
import { aModule } from '../../testing/module.ts';
import { displayPush, receiveNotifications } from './receive.ts';

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTasks: void;
    pageTask: { readonly id: string };
    pageElsewhere: void;
  }
}

const page = async () => ({ markup: '<h1>Page</h1>' });

beforeAll(() => {
  registerPages({ pageMenu: page, pageTasks: page, pageTask: page, pageElsewhere: page });
  for (const [name, ...sentAs] of [
    ['pms', 'pm'],
    ['workorders', 'wo', 'woinsp'],
    ['inspections', 'insp'],
  ] as const) {
    registerModule(
      aModule(name, {
        allowed: () => name !== 'inspections',
        tile: { label: 'Tasks' },
        records: { sentAs, page: (id) => ['pageTask', { id }], below: ['pageTasks'] },
      }),
    );
  }
});

beforeEach(() => jumpTo('pageMenu', 'pageElsewhere'));

const downloads = async () => (await refreshCounters()).downloads['pms'];

test('on demand a notification says that a module has news, and leaves the record alone', async () => {
  await startClient({ session: { manualSyncEnabled: true } });
  await displayPush('pm', '1');
  expect([...pagesBelow(), currentPage()]).toEqual(['pageMenu', 'pageTasks']);
  expect(await downloads()).toBe(1);

  await commit([countDownloads(getPMO().id, { pms: 3 })]);
  await displayPush('pm', '2');
  expect(await downloads()).toBe(3);
});

test('a notification in front asks whoever is in, and nobody after they have left', async () => {
  const { said } = await startClient();
  let arrive: (push: PushMessage) => unknown;
  provide({
    push: { ...webPush, onMessage: (listener) => (arrive = listener) },
  });
  receiveNotifications(Promise.resolve());
  await arrive!({ message: 'Come soon', wasTapped: false });
  endStay();
  await arrive!({ message: 'Come now', wasTapped: false });
  expect(said).toEqual(['Come soon']);
});

test.each(['wo', 'woinsp', 'pm'])(
  'a tapped notification of the kind %s opens its record',
  async (kind) => {
    await startClient();
    await displayPush(kind, '1');
    expect(currentPage()).toBe('pageTask');
  },
);

test('a notification that is tapped while the user is asked whether to leave a form opens after their answer', async () => {
  await startClient();
  const answer = Promise.withResolvers<boolean>();
  const page = new AbortController();
  holdBack(() => answer.promise, page.signal);
  const leaving = goBackOne();
  const opening = displayPush('wo', '1');
  page.abort();
  answer.resolve(true);
  await Promise.all([leaving, opening]);
  expect(currentPage()).toBe('pageTask');
});

test('what the user may not see says so, and what the client does not know opens nothing', async () => {
  const { said } = await startClient();
  await displayPush('picnic', '1');
  expect(said).toEqual([]);
  await displayPush('insp', '1');
  expect(said).toEqual(['You have no access to Tasks. Your office can give it to you.']);
  expect(currentPage()).toBe('pageElsewhere');
});

test('without a user there is nothing to open', async () => {
  const { said } = await startClient();
  endStay();
  await resetTo('pageElsewhere');
  await displayPush('pm', '1');
  expect(said).toEqual(['You must log in']);
  expect(currentPage()).toBe('pageElsewhere');
});
