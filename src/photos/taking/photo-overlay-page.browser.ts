import { expect, test, vi } from 'vitest';
import { device, provide } from '../../device/bridge.ts';
import { setPMO } from '../../core/session/session.ts';
import { beginStay } from '../../core/session/stay.ts';
import { getKV } from '../../core/store/store.ts';
import { getDOM } from '../../kit/controls/binding.ts';
import { storeKeyOf } from '../../kit/drafts.ts';
import { newsLine } from '../../kit/frame.ts';
import { clearMessage } from '../../kit/news.ts';
import { ask, currentPage, goBackOne, registerPages, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';

registerPages({
  pageMenu: async () => ({ markup: '' }),
  pagePhotoOverlay: () => import('./photo-overlay-page.ts'),
  pageCameraVerify: () => import('./camera-verify-page.ts'),
});

/** A client whose library answers when the test wants. */
async function startWithLibrary() {
  await startClient();
  clearMessage();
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
  return { choices, kept, open, choose, save };
}

test('a library that never returns blocks nothing, and a photo that comes late replaces no other', async () => {
  const { choices, kept, open, choose, save } = await startWithLibrary();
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

test('a photo that comes after a log-out replaces none that its user has taken since, and goes to nobody else', async () => {
  const { choices, kept, open, choose, save } = await startWithLibrary();
  const [photo, late, later] = ['photo', 'late', 'later'].map((name) => new File([name], name));
  await choose();
  await goBackOne();
  await choose();
  await goBackOne();
  beginStay();
  await choose();
  choices[2]!.resolve(photo!);
  await expect.poll(currentPage).toBe('pageCameraVerify');
  choices[0]!.resolve(late!);
  await expect.poll(() => newsLine.textContent).toContain('Your photo waits');
  await save();
  void open();
  await save();
  expect(kept).toEqual(['photo', 'late']);

  clearMessage();
  await setPMO({ userId: 8, endpoint: 'server.example' });
  beginStay();
  const writing = vi.spyOn(device.files, 'write');
  choices[1]!.resolve(later!);
  // Longer than it takes to store it.
  await device.files.remove(await device.files.write(later!));
  expect(writing).toHaveBeenCalledTimes(1);
  expect(newsLine.textContent).not.toContain('Your photo waits');
});

test('a photo that is stored only when the next user is in waits for its own, and nobody else hears of it', async () => {
  const { choices, choose } = await startWithLibrary();
  await choose();
  await goBackOne();
  const stored = Promise.withResolvers<string>();
  const writing = vi.spyOn(device.files, 'write').mockReturnValueOnce(stored.promise);
  choices[0]!.resolve(new File(['photo'], 'photo'));
  await vi.waitFor(() => expect(writing).toHaveBeenCalled());
  const draftKey = storeKeyOf('wo_17_photo');
  await setPMO({ userId: 8, endpoint: 'server.example' });
  beginStay();
  stored.resolve('qordata/photo');
  await expect.poll(() => getKV(draftKey)).toContain('qordata/photo');
  expect(newsLine.textContent).not.toContain('Your photo waits');
});
