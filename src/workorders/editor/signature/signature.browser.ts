import { beforeEach, expect, test, vi } from 'vitest';
import { ask, registerPages, resetTo } from '../../../kit/pages.ts';
import { startClient } from '../../../testing/client.ts';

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

async function open() {
  const answer = ask('pageAddSignature', { title: 'Harbor Square' });
  // Drawn once its size is known.
  await vi.waitFor(() => expect(canvas().width).toBe(canvas().clientWidth * devicePixelRatio));
  return { answer };
}

function stroke(): void {
  vi.spyOn(canvas(), 'setPointerCapture').mockImplementation(() => {});
  const { left, top } = canvas().getBoundingClientRect();
  const at = (type: string, x: number) =>
    canvas().dispatchEvent(
      new PointerEvent(type, { clientX: left + x, clientY: top + x, pointerId: 1 }),
    );
  at('pointerdown', 30);
  at('pointermove', 80);
  at('pointerup', 80);
}

/** How many dots of the canvas are dark. */
function ink(): number {
  const { width, height } = canvas();
  const { data } = canvas().getContext('2d')!.getImageData(0, 0, width, height);
  return data.filter((value, place) => place % 4 === 0 && value < 128).length;
}

test('What is missing is said, one after the other, and nothing entered is lost', async () => {
  const { answer } = await open();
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
  expect(await answer).toMatchObject({ firstName: 'Ann', lastName: 'Lee ' });
  expect((await answer)!.png).toMatch(/^iVBORw0KGgo/);
});

test('A signature survives turning the phone, until it is cleared', async () => {
  await open();
  expect(ink()).toBe(0);
  stroke();
  expect(ink()).toBeGreaterThan(0);
  find('#signature').style.cssText = 'height: 180px; flex: none';
  await vi.waitFor(() => expect(canvas().height).toBe(canvas().clientHeight * devicePixelRatio));
  expect(ink()).toBeGreaterThan(0);
  find('#btnClearSignature').click();
  await vi.waitFor(() => expect(ink()).toBe(0));
});
