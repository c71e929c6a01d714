import { expect, onTestFinished, test, vi } from 'vitest';
import { getKV, setKV, delKV } from '../core/store/store.ts';
import { device } from '../device/bridge.ts';
import { storeKeyOf } from '../kit/drafts.ts';
import { startClient } from '../testing/client.ts';
import { removeLeftoverDrafts } from './leftover-drafts.ts';
import { registerScreen } from './screens.ts';

registerScreen('one', { key: (id) => `one_7_${id}`, renew: async () => {} });

const A_DAY = 24 * 60 * 60 * 1000;

test('what was typed and chosen for a record goes 90 days after it, and nothing else does', async () => {
  await startClient();
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const photo = await device.files.write(new File(['photo'], 'photo.jpg'));
  const typed = {
    one_17_photo: { address: photo, comment: 'Behind the boiler' },
    one_17_comment: { text: 'Valve is shut' },
    one_18_comment: { text: 'of a record that is here' },
    one_19_comment: { text: 'of a record that comes back' },
    newOne: { text: 'of a record that is new' },
    one_new_40: { text: 'of a new one in this building' },
  };
  for (const [key, draft] of Object.entries(typed)) {
    await setKV(storeKeyOf(key), JSON.stringify(draft));
  }
  const left = async () => {
    await removeLeftoverDrafts();
    const kept = await Promise.all(Object.keys(typed).map((key) => getKV(storeKeyOf(key))));
    return Object.keys(typed).filter((_, index) => kept[index]);
  };
  const all = Object.keys(typed);

  await setKV('one_7_18', 'here');
  expect(await left()).toEqual(all);
  vi.setSystemTime(Date.now() + 60 * A_DAY);
  await setKV('one_7_19', 'back');
  expect(await left()).toEqual(all);
  await delKV('one_7_19');
  vi.setSystemTime(Date.now() + 29 * A_DAY);
  expect(await left()).toEqual(all);
  expect(await device.files.have([photo])).toEqual([true]);

  vi.setSystemTime(Date.now() + 2 * A_DAY);
  expect(await left()).toEqual(['one_18_comment', 'one_19_comment', 'newOne', 'one_new_40']);
  expect(await device.files.have([photo])).toEqual([false]);
});
