import { expect, test } from 'vitest';
import { commit, getKV, setKV } from '../../core/store/store.ts';
import { device } from '../../device/bridge.ts';
import { draft, storeKeyOf } from '../../kit/drafts.ts';
import { startClient } from '../../testing/client.ts';
import { confirmInputLoss } from './unsaved-input.ts';

test('what the user gives up with a record is gone once that is stored, and not before', async () => {
  let button = 1;
  const { said } = await startClient({ press: () => button });
  const open = () => draft('wo_17_hours', { hours: '' }, new AbortController().signal);
  const hours = await open();
  const photo = await device.files.write(new File(['x'], 'leak.jpg'));
  await setKV(storeKeyOf('wo_17_photo'), JSON.stringify({ address: photo }));
  await setKV(storeKeyOf('wo_17_summary'), '{"text":"Sent with the closing"}');
  hours.change({ hours: '3' });
  const left = async () => [
    hours.value.hours,
    (await getKV(storeKeyOf('wo_17_photo'))) !== '',
    ...(await device.files.have([photo])),
  ];

  expect((await confirmInputLoss('wo_1', []))!.removal).toEqual([]);
  expect(said).toEqual([]);
  expect(await confirmInputLoss('wo_17', ['wo_17_summary'])).toBeUndefined();
  button = 2;
  const givenUp = (await confirmInputLoss('wo_17', ['wo_17_summary']))!;
  const fail = () => {
    throw new Error('No room');
  };
  await expect(commit([...givenUp.removal, ['record', fail]])).rejects.toThrow('No room');
  expect(await left()).toEqual(['3', true, true]);

  await commit(givenUp.removal);
  await givenUp.discard();
  expect(await left()).toEqual(['', false, false]);
  expect((await open()).isUnsaved).toBe(false);
  expect(await getKV(storeKeyOf('wo_17_summary'))).not.toBe('');
});
