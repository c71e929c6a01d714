import { expect, test, vi } from 'vitest';
import { device, provide } from '../../device/bridge.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { ask, currentPage, goBackOne, registerPages, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';

registerPages({
  pageMenu: async () => ({ markup: '' }),
  pagePhotoOverlay: () => import('./photo-overlay-page.ts'),
  pageCameraVerify: () => import('./camera-verify-page.ts'),
});

test('a library that never returns blocks nothing, and a photo that comes late replaces no other', async () => {
  await startClient();
  const choices: PromiseWithResolvers<File>[] = [];
  const pick = () => {
    choices.push(Promise.withResolvers());
    return choices.at(-1)!.promise;
  };
  provide({ camera: { ...device.camera, pick } });
  const kept: string[] = [];
  const open = () =>
    ask('pagePhotoOverlay', {
      draftKey: 'wo_17_photo',
      async keep({ address }) {
        kept.push(await (await device.files.read(address))!.text());
      },
    });
  const choose = async () => {
    const before = choices.length;
    void open();
    await vi.waitFor(() => getDOM('btnAddPhotoGallery').click());
    await expect.poll(() => choices.length).toBeGreaterThan(before);
  };
  const save = async () => {
    await expect.poll(currentPage).toBe('pageCameraVerify');
    getDOM('btnSavePic').click();
    await expect.poll(currentPage).toBe('pageMenu');
  };

  await transition('pageMenu');
  for (let left = 0; left < 4; left += 1) {
    await choose();
    await goBackOne();
  }
  await choose();
  choices[0]!.resolve(new File(['late'], 'late.jpg'));
  choices[4]!.resolve(new File(['in time'], 'in-time.jpg'));
  await save();
  expect(kept).toEqual(['in time']);
  void open();
  await save();
  expect(kept).toEqual(['in time', 'late']);
});
