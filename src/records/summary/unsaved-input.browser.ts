import { expect, test } from 'vitest';
import { setKV } from '../../core/store/store.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { startClient } from '../../testing/client.ts';
import { agreesToLeaveInput } from './unsaved-input.ts';

test('the user is asked about a photo that was taken for the record and never saved', async () => {
  const { said } = await startClient({ press: () => 1 });
  await setKV(storeKeyOf('wo_17_photo'), '{"address":"photo.jpg"}');
  expect(await agreesToLeaveInput('wo_1', [])).toBe(true);
  expect(said).toEqual([]);
  expect(await agreesToLeaveInput('wo_17', [])).toBe(false);
  expect(said).toHaveLength(1);
});
