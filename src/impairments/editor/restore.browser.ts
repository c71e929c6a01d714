import { beforeEach, expect, test, vi } from 'vitest';
import { STRINGS } from '../../core/strings/strings.ts';
import { setKV } from '../../core/store/store.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { startClient } from '../../testing/client.ts';
import { find, press } from '../../testing/screen.ts';
import { showSection } from '../../testing/section.ts';
import { decodeImpairment } from '../impairment.ts';
import { decodeTypes } from '../types.ts';
import { restoring } from './sections/restore.ts';

const TYPES = decodeTypes({
  impairmentTypeData: [{ id: 2, name: 'Sprinklers', profileId: 5 }],
  notificationProfileData: [{ id: 5, contacts: [{ contactTypeId: 1, isRestored: true }] }],
  bldgData: [{ id: 40, keyContacts: [{ id: 9, name: 'Fire warden', contactTypeId: 1 }] }],
});
const OPEN = {
  id: 17,
  site: 40,
  impairmentTypeId: 2,
  status: 'Open',
  durationHours: 8,
  estimatedDateRestored: '2026-12-30 16:00:00',
};

const show = (more: object = {}) =>
  showSection(
    restoring,
    { types: TYPES, building: undefined },
    decodeImpairment({ ...OPEN, ...more }),
  );
const isTold = () => find('chk_9_restore')!.checked;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 30, 9) });
  await startClient();
  return () => vi.useRealTimers();
});

test.each<[string, object, number]>([
  ['was extended', { status: 'Extended', durationHours: 9 }, 9],
  ['stayed as it was for half a day', {}, 21],
  ['stayed as it was, and the phone’s time was set back', {}, 8],
])('Who was notified is called once more when the impairment %s', async (_case, more, hour) => {
  await show();
  find('chk_9_restore')!.click();
  // Ticked boxes are stored at once.
  document.dispatchEvent(new Event('visibilitychange'));
  // The server is in another time zone, and the status becomes "Overdue" by itself.
  await show({ estimatedDateRestored: '2026-12-30 22:00:12', status: 'Overdue' });
  expect(isTold()).toBe(true);

  vi.setSystemTime(new Date(2026, 11, 30, hour));
  const { saved } = await show(more);
  expect([isTold(), find('btnRestoreImp')!.ariaDisabled]).toEqual([false, 'true']);
  find('chk_9_restore')!.click();
  await press('btnRestoreImp');
  expect(saved).toMatchObject([{ fsbmt: 'resolveImpairment' }]);
});

test('Who restores it hears that a comment was not saved', async () => {
  const { said } = await startClient();
  await setKV(storeKeyOf('wo_17_comment'), '{"text":"Pump replaced"}');
  const { saved } = await show();
  find('chk_9_restore')!.click();
  await press('btnRestoreImp');
  expect([said, saved]).toEqual([[STRINGS.PREV_DATA_LOST], []]);
});
