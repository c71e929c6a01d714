import { afterEach, expect, test, vi } from 'vitest';
import { webCamera } from './camera.ts';

const SIZE = { width: 30, height: 40, quality: 50 };

afterEach(() => {
  vi.restoreAllMocks();
  delete (HTMLInputElement.prototype as { capture?: string }).capture;
});

/** The user chooses this file, or closes the picker; with a camera app that the browser knows. */
function choose(file?: File): void {
  Object.defineProperty(HTMLInputElement.prototype, 'capture', {
    writable: true,
    configurable: true,
  });
  vi.spyOn(HTMLInputElement.prototype, 'showPicker').mockImplementation(function (
    this: HTMLInputElement,
  ) {
    const chosen = new DataTransfer();
    if (file) chosen.items.add(file);
    this.files = chosen.files;
    this.dispatchEvent(new Event(file ? 'change' : 'cancel'));
  });
}

/** Red at the left and blue at the right, or turned so that a camera's mark has to turn it back. */
async function picture(width: number, height: number, type: string, turn = 1): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'red';
  context.fillRect(0, 0, width, height);
  context.fillStyle = 'blue';
  if (turn === 1) context.fillRect(width / 2, 0, width, height);
  // A quarter turn to the right brings the top to the right.
  else context.fillRect(0, 0, width, height / 2);
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type })).arrayBuffer());
  const content = turn === 1 ? [bytes] : [bytes.slice(0, 2), orientation(turn), bytes.slice(2)];
  return new File(content, 'image', { type });
}

/** What cameras write into a JPEG file when they were held on their side. */
function orientation(turn: number): Uint8Array<ArrayBuffer> {
  const entry = [1, 18, 0, 3, 0, 0, 0, 1, 0, turn, 0, 0];
  const header = [...new TextEncoder().encode('Exif\0\0MM'), 0, 42, 0, 0, 0, 8, 0, 1];
  return new Uint8Array([0xff, 0xe1, 0, 34, ...header, ...entry, 0, 0, 0, 0]);
}

async function seen(file: File | undefined): Promise<unknown[]> {
  const bitmap = await createImageBitmap(file!);
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(bitmap, 0, 0);
  const [red = 0, , blue = 0] = context.getImageData(width - 2, height / 2, 1, 1).data;
  return [file!.type, width, height, blue > red ? 'upright' : 'turned'];
}

test.each([
  ['a high one', picture(60, 80, 'image/jpeg'), [30, 40]],
  ['a wide one', picture(80, 60, 'image/jpeg'), [40, 30]],
  ['a long one', picture(20, 80, 'image/jpeg'), [10, 40]],
  ['a small one', picture(16, 12, 'image/jpeg'), [16, 12]],
  ['one from a camera held on its side', picture(60, 80, 'image/jpeg', 6), [40, 30]],
])('of a camera, %s comes upright in the wished size', async (_, taken, size) => {
  choose(await taken);
  expect(await seen(await webCamera.take(SIZE))).toEqual(['image/jpeg', ...size, 'upright']);
});

test.each([
  ['image/jpeg', 6, [60, 80]],
  ['image/png', 1, [80, 60]],
])(
  'a picture of the library, %s, keeps its size, and nothing that a camera has written into it',
  async (type, turn, size) => {
    choose(await picture(80, 60, type, turn));
    const picked = await webCamera.pick(10_000);
    expect(await seen(picked)).toEqual(['image/jpeg', ...size, 'upright']);
    expect(await picked!.text()).not.toContain('Exif');
  },
);

test('who closes the picker gets nothing, and what is no picture is refused', async () => {
  choose();
  expect(await webCamera.pick(10_000)).toBeUndefined();
  choose(new File(['no picture'], 'notes.jpg', { type: 'image/jpeg' }));
  await expect(webCamera.pick(10_000)).rejects.toMatchObject({ reason: 'no picture' });
  await expect(webCamera.pick(9)).rejects.toMatchObject({ reason: 'too large' });
});

test('who closes the camera before it has started gets nothing, and it goes off', async () => {
  const starting = Promise.withResolvers<MediaStream>();
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValue(starting.promise);
  const photo = webCamera.take(SIZE);
  document.querySelector<HTMLDialogElement>('.live-view')!.close();
  expect(await photo).toBeUndefined();
  const stream = document.createElement('canvas').captureStream();
  starting.resolve(stream);
  await vi.waitFor(() => expect(stream.active).toBe(false));
});
