import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { STRINGS } from '../../../core/strings/strings.ts';
import { StorageFailure } from '../../../device/services.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../../../kit/pages.ts';
import { startClient } from '../../../testing/client.ts';
import type { Signature } from './add-signature-page.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageAddSignature: () => import('./add-signature-page.ts'),
});

const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const canvas = () => find<HTMLCanvasElement>('#signature canvas');
let said: readonly string[];

beforeEach(async () => {
  ({ said } = await startClient());
  await resetTo('pageMenu');
});

async function open(keep: (signature: Signature) => Promise<void> = async () => {}) {
  await transition('pageAddSignature', { title: 'Harbor Square', place: '4 : Lobby', keep });
  // Drawn once its size is known.
  await vi.waitFor(() => expect(canvas().width).toBe(canvas().clientWidth * devicePixelRatio));
}

function touch(type: 'down' | 'move' | 'up', at: number, pointerId = 1): void {
  vi.spyOn(canvas(), 'setPointerCapture').mockImplementation(() => {});
  const { left, top } = canvas().getBoundingClientRect();
  const point = { clientX: left + at, clientY: top + at };
  canvas().dispatchEvent(new PointerEvent(`pointer${type}`, { ...point, pointerId }));
}

function stroke(): void {
  touch('down', 30);
  touch('move', 80);
  touch('up', 80);
}

/** How many dots of the canvas are dark. */
function ink(of = canvas()): number {
  const { width, height } = of;
  const { data } = of.getContext('2d')!.getImageData(0, 0, width, height);
  return data.filter((value, index) => index % 4 === 0 && value < 128).length;
}

test('What is missing is said, one after the other, and nothing entered is lost', async () => {
  const keep = vi.fn(async ({ png }: Signature) => expect(png).toMatch(/^iVBORw0KGgo/));
  keep.mockRejectedValueOnce(new StorageFailure('full', 'no room'));
  await open(keep);
  const save = () => find('#btnSaveSignature').click();
  const says = async (words: string) => {
    await vi.waitFor(() => expect(said.at(-1)).toBe(words));
    await vi.waitFor(() => expect(find('#btnSaveSignature').ariaBusy).toBeNull());
  };
  save();
  await says('Signature is required.');
  stroke();
  save();
  await says('First name is required.');
  find<HTMLInputElement>('#txtSigFirstName').value = 'Ann';
  save();
  await says('Last name is required.');
  find<HTMLInputElement>('#txtSigLastName').value = 'Lee ';
  save();
  await says(STRINGS.NOT_SAVED_FULL);
  expect(currentPage()).toBe('pageAddSignature');
  save();
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  expect(keep.mock.lastCall).toMatchObject([{ firstName: 'Ann', lastName: 'Lee ' }]);
});

test('Who can’t draw signs with the typed name, and neither line nor “Sign here” is in the picture', async () => {
  const press = vi.fn(() => 1);
  ({ said } = await startClient({ press }));
  const keep = vi.fn<(signature: Signature) => Promise<void>>(async () => {});
  await open(keep);
  expect(ink()).toBe(0);
  await expect.element(page.getByText('Sign here')).toBeVisible();
  find<HTMLInputElement>('#txtSigFirstName').value = 'Ann';
  find<HTMLInputElement>('#txtSigLastName').value = 'Lee ';
  find('#btnSaveSignature').click();
  await vi.waitFor(() => expect(said.at(-1)).toContain('Write “Ann Lee” there instead?'));
  await vi.waitFor(() => expect(find('#btnSaveSignature').ariaBusy).toBeNull());
  expect(ink()).toBe(0);

  press.mockReturnValue(2);
  const drawn = canvas();
  find('#btnSaveSignature').click();
  await vi.waitFor(() => expect(currentPage()).toBe('pageMenu'));
  const [{ png, ...names }] = keep.mock.lastCall!;
  expect(names).toMatchObject({ firstName: 'Ann', lastName: 'Lee ' });
  expect(drawn.toDataURL()).toContain(png);
  expect(ink(drawn)).toBeGreaterThan(0);
});

test('A signature survives Back and turning the phone, until it is cleared', async () => {
  await open();
  expect(ink()).toBe(0);
  stroke();
  expect(ink()).toBeGreaterThan(0);
  await goBackOne();
  expect(said).toEqual([STRINGS.PREV_DATA_LOST]);
  expect(currentPage()).toBe('pageAddSignature');
  find('#signature').style.cssText = 'height: 180px; flex: none';
  await vi.waitFor(() => expect(canvas().height).toBe(canvas().clientHeight * devicePixelRatio));
  expect(ink()).toBeGreaterThan(0);
  find('#btnClearSignature').click();
  await vi.waitFor(() => expect(ink()).toBe(0));
});

test('A hand that comes to rest on the screen does not bend the line', async () => {
  await open();
  stroke();
  const alone = ink();
  find('#btnClearSignature').click();
  await vi.waitFor(() => expect(ink()).toBe(0));
  touch('down', 30);
  touch('down', 170, 2);
  touch('move', 80);
  expect(ink()).toBeLessThan(1.5 * alone);
});
