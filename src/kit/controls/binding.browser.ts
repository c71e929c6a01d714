import { expect, test, vi } from 'vitest';
import { bindEvent, busy, getDOM } from './binding.ts';

function button(id: string): HTMLButtonElement {
  const element = document.body.appendChild(document.createElement('button'));
  element.id = id;
  return element;
}

test('A control has one handler for an event: the last', () => {
  const first = vi.fn();
  const second = vi.fn();
  const control = button('btnSave');
  bindEvent('btnSave', 'click', first);
  bindEvent(control, 'click', second);
  control.click();
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1]);
});

test('A button can’t be pressed again until its work is done, whether that went well or not', async () => {
  const control = button('btnSend');
  let work = Promise.withResolvers<string>();
  const start = vi.fn(() => work.promise);

  const first = busy(control, start);
  expect(await busy('btnSend', start)).toBeUndefined();
  await vi.waitFor(() => expect(control.getAttribute('aria-busy')).toBe('true'));
  work.reject(new Error('offline'));
  await expect(first).rejects.toThrow('offline');

  work = Promise.withResolvers();
  const again = busy(control, start);
  work.resolve('sent');
  expect(await again).toBe('sent');
  expect(start).toHaveBeenCalledTimes(2);
});

test('A double tap counts once, however quickly the work is done', async () => {
  const save = vi.fn();
  const [one, other] = [button('btnOne'), button('btnOther')];
  for (const control of [one, other]) bindEvent(control, 'click', () => save(control.id));
  // The browser counts on when another control has come up under the finger.
  for (const [control, detail] of [
    [one, 1],
    [one, 2],
    [other, 3],
    [one, 1],
  ] as const) {
    control.dispatchEvent(new MouseEvent('click', { detail }));
    await vi.waitFor(() => expect(control.hasAttribute('aria-busy')).toBe(false));
  }
  expect(save.mock.calls.flat()).toEqual(['btnOne', 'btnOther', 'btnOne']);
});

test('A missing control and one of another kind are named', () => {
  button('btnOnly');
  expect(() => getDOM('btnNone')).toThrow('btnNone');
  expect(() => getDOM('btnOnly', HTMLInputElement)).toThrow('HTMLInputElement btnOnly');
});
