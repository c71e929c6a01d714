import { expect, test, vi } from 'vitest';
import { emitQueueEvent } from '../../core/queue/events.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { StorageFailure } from '../../device/services.ts';
import { startClient } from '../../testing/client.ts';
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

let now = performance.now();
/** Taps as quickly as a finger can. The browser counts such taps with a mouse, but not on most phones. */
async function tapAll(pointerType: string, ...taps: readonly HTMLElement[]): Promise<void> {
  now += 1000;
  for (const [index, control] of taps.entries()) {
    const detail = pointerType === 'mouse' ? index + 1 : 1;
    const click = new PointerEvent('click', { pointerType, detail });
    Object.defineProperty(click, 'timeStamp', { value: (now += 100) });
    control.dispatchEvent(click);
    await vi.waitFor(() => expect(control.hasAttribute('aria-busy')).toBe(false));
  }
}

test.each(['mouse', 'touch'])(
  'Quick taps all count, but not on what the first one has brought or changed: %s',
  async (pointer) => {
    const done = vi.fn();
    const [one, other, save] = [button('btnOne'), button('btnOther'), button('btnSaveTwice')];
    for (const control of [one, other]) bindEvent(control, 'click', () => done(control));
    bindEvent(save, 'click', () => {
      done(save);
      emitQueueEvent({ type: 'kept' });
    });
    await tapAll(pointer, one, one, other, one);
    expect(done.mock.calls.flat()).toEqual([one, one, one]);
    done.mockClear();
    await tapAll(pointer, save, save);
    await tapAll(pointer, save);
    expect(done.mock.calls.flat()).toEqual([save, save]);
  },
);

test.each([
  ['no room', new StorageFailure('full', ''), 'This device has no room left', false],
  ['no network', new RequestFailure('offline'), 'requires a network connection', false],
  ['a fault of our own', new Error('no such field'), 'An error occurred', true],
])('Who taps hears what went wrong: %s', async (_case, error, words, isLogged) => {
  const { said } = await startClient();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const control = button('btnFails');
  for (const event of ['click', 'change'] as const) {
    bindEvent(control, event, async () => {
      throw error;
    });
    control.dispatchEvent(new Event(event));
  }
  await vi.waitFor(() =>
    expect(said).toEqual([expect.stringContaining(words), expect.stringContaining(words)]),
  );
  expect(logged.mock.calls.length > 0).toBe(isLogged);
});

test('A missing control and one of another kind are named', () => {
  button('btnOnly');
  expect(() => getDOM('btnNone')).toThrow('btnNone');
  expect(() => getDOM('btnOnly', HTMLInputElement)).toThrow('HTMLInputElement btnOnly');
});
