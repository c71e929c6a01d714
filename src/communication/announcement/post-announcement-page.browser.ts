import { expect, onTestFinished, test, vi } from 'vitest';
import { getSummaryTag } from '../../buildings/buildings.ts';
import { getCalls } from '../../core/queue/queue.ts';
import { commit } from '../../core/store/store.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { enter, find, press } from '../../testing/screen.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pagePostAnnouncement: () => import('./post-announcement-page.ts'),
});

async function open(): Promise<void> {
  await transition('pagePostAnnouncement');
  await vi.waitFor(() => expect(find('ddPostAnnMessageType')).not.toBeNull());
}

test('An emergency that is posted days after it was written is displayed from then on', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 26, 16) });
  onTestFinished(() => void vi.useRealTimers());
  await startClient();
  await commit([
    [getSummaryTag('names'), JSON.stringify([{ buildingId: 40, buildingName: 'Mill' }])],
  ]);
  await resetTo('pageMenu');
  await open();
  enter('ddPostAnnBuilding', '1');
  enter('txtPostAnnSubject', 'Flood');
  enter('txtPostAnnMsg', 'Stay away from the garage');
  enter('ddPostAnnMessageType', '1');
  expect(find('txtPostAnnDisplayFrom')!.value).toBe('2026-12-26');
  await resetTo('pageMenu');

  vi.setSystemTime(new Date(2026, 11, 30, 9));
  await open();
  await press('btnPostAnnouncementSubmit');
  const [call] = await getCalls();
  expect(call?.write?.parameters).toMatchObject({
    msgTitle: 'Flood',
    displayFrom: '12/30/2026',
    displayTo: '01/01/2027',
  });
});
