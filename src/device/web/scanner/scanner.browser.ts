import { toCanvas } from 'qrcode';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { webScanner } from './scanner.ts';

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** As on phones that lack the service behind it. */
class BrokenDetector {
  static getSupportedFormats = () => Promise.resolve(['qr_code']);
  detect = () => Promise.reject(new DOMException('', 'NotSupportedError'));
}

test.each([
  ['', undefined],
  [', though the browser’s own detector fails', BrokenDetector],
])('The code that the camera sees is read, and the camera goes off%s', async (_, detector) => {
  if (detector) vi.stubGlobal('BarcodeDetector', detector);
  const canvas = document.createElement('canvas');
  await toCanvas(canvas, 'PUMP-1201 ü', { width: 320, margin: 4 });
  const stream = canvas.captureStream(10);
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
  // Drawn again and again, as a camera does.
  const film = setInterval(() => canvas.getContext('2d')!.fillRect(0, 0, 1, 1), 50);
  expect(await webScanner.scan()).toBe('PUMP-1201 ü');
  clearInterval(film);
  expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended']);
  expect(document.querySelector('dialog')).toBeNull();
});

test.each([
  ['NotAllowedError', 'may not use the camera'],
  ['NotReadableError', 'Another app is using the camera'],
  ['NotFoundError', 'There is no camera'],
])('Without a camera (%s) the code is typed', async (name, why) => {
  const failure = new DOMException('', name);
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(failure);
  const scanned = webScanner.scan();
  await expect.element(page.getByText(why)).toBeVisible();
  await userEvent.type(page.getByLabelText('Code', { exact: true }), ' D-7 {Enter}');
  expect(await scanned).toBe('D-7');
});

test('If the camera breaks off, the code is typed', async () => {
  const stream = document.createElement('canvas').captureStream();
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
  const scanned = webScanner.scan();
  await expect.element(page.getByText('Point the camera')).toBeVisible();
  for (const track of stream.getTracks()) track.stop();
  await expect.element(page.getByText('Another app is using the camera')).toBeVisible();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await scanned).toBeUndefined();
});

test('Whoever has keys types the code at once, while no phone brings up its own over the camera', async () => {
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValue(new Promise(() => {}));
  const scanned = webScanner.scan();
  expect(document.activeElement!.textContent).toContain('Point the camera');
  await userEvent.keyboard('D-7{Enter}');
  expect(await scanned).toBe('D-7');
});

test('Who closes it has scanned nothing', async () => {
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValue(new Promise(() => {}));
  const scanned = webScanner.scan();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(await scanned).toBeUndefined();
});
