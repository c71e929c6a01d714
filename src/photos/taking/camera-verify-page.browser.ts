import { expect, test } from 'vitest';
import { device } from '../../device/bridge.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { draft } from '../../kit/drafts.ts';
import { ask, goBackOne, registerPages, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';

registerPages({
  pageMenu: async () => ({ markup: '' }),
  pageCameraVerify: () => import('./camera-verify-page.ts'),
});

test('a photo that is being saved can’t be given up', async () => {
  await startClient();
  await transition('pageMenu');
  const picture = new File(['photo'], 'photo.jpg');
  const address = await device.files.write(picture);
  const photo = { address: '', comment: '', isPublic: false, isFromCamera: true };
  const unsaved = await draft('photo', photo, new AbortController().signal);
  unsaved.change({ address });
  const kept: string[] = [];
  const saving = Promise.withResolvers<void>();
  const answer = ask('pageCameraVerify', {
    picture,
    unsaved,
    keep: async (saved) => {
      kept.push(saved.address);
      await saving.promise;
    },
  });
  await expect.poll(() => document.getElementById('btnSavePic')).toBeTruthy();
  for (const id of ['btnSavePic', 'btnCancelPic', 'addAnotherPhotoID']) getDOM(id).click();
  await goBackOne();
  saving.resolve();
  expect(await answer).toMatchObject({ wantsMore: false });
  expect(kept).toEqual([address]);
  expect(await device.files.read(address)).toBeDefined();
});
