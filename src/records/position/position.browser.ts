import { beforeEach, expect, test, vi } from 'vitest';
import { getCalls } from '../../core/queue/queue.ts';
import { provide } from '../../device/bridge.ts';
import type { Location } from '../../device/services.ts';
import { newsLine } from '../../kit/frame.ts';
import { goBackOne, registerPages, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { press } from '../../testing/screen.ts';
import { agreeToPosition } from './agreement.ts';
import { currentPosition, watchPositionError, followPosition, lastPosition } from './position.ts';
import { takePosition } from './stamp.ts';

const HERE = { latitude: 45.5, longitude: -122.6 };
let asked: { tell: Parameters<Location['follow']>[0]; signal: AbortSignal }[];
let visit: AbortController;

beforeEach(async () => {
  asked = [];
  visit = new AbortController();
  await startClient();
  provide({ location: { follow: (tell, signal) => void asked.push({ tell, signal }) } });
  return () => visit.abort();
});

test('Nothing reads the position before the user has agreed, which is asked and told once', async () => {
  const told = vi.fn();
  followPosition(told, visit.signal);
  const refused = agreeToPosition();
  await press('btn-disagree-geolocation-agreement');
  expect(await refused).toBe(false);
  expect(asked).toHaveLength(0);

  const agreed = agreeToPosition();
  await press('btn-agree-geolocation-agreement');
  expect(await agreed).toBe(true);
  expect(await agreeToPosition()).toBe(true);
  expect(await getCalls()).toMatchObject([{ fsbmt: 'DeviceAgreement' }]);
  const position = currentPosition(visit.signal);
  asked[0]!.tell(HERE);
  expect(await position).toEqual(HERE);
  expect(told).toHaveBeenCalledWith(HERE);
});

test('The device is asked once for all who want to know, and only while their page is on screen', async () => {
  registerPages({
    pageMenu: async () => ({ markup: '' }),
    pageMyTasks: async () => ({ markup: '' }),
  });
  await transition('pageMenu');
  await startClient({ session: { hasGeolocationAgreement: true } });
  provide({ location: { follow: (tell, signal) => void asked.push({ tell, signal }) } });
  const other = new AbortController();
  followPosition(() => {}, visit.signal);
  followPosition(() => {}, other.signal);
  expect(asked).toHaveLength(1);
  asked[0]!.tell(HERE);
  expect(lastPosition()).toEqual(HERE);

  await transition('pageMyTasks');
  expect([lastPosition(), asked[0]!.signal.aborted]).toEqual([undefined, true]);
  await goBackOne();
  expect(asked).toHaveLength(2);
  visit.abort();
  other.abort();
  await vi.waitFor(() => expect(asked[1]!.signal.aborted).toBe(true));
});

test.each([
  ['can’t', 'no signal', /^GPS signal is not available$/],
  ['may not', 'not allowed', /allow it in the settings/],
] as const)(
  'Where the device %s tell, nobody waits for it, and it is said why',
  async (_, why, words) => {
    const { said } = await startClient({ session: { hasGeolocationAgreement: true } });
    provide({ location: { follow: (tell) => tell(why) } });
    const error = watchPositionError(() => {}, visit.signal);
    expect(await takePosition(visit.signal)).toBeUndefined();
    expect(said).toEqual([expect.stringMatching(words)]);
    expect(error()).toBe(said[0]);
  },
);

test('Who goes on writing while the device looks for its position isn’t interrupted if there is none', async () => {
  const { said } = await startClient({ session: { hasGeolocationAgreement: true } });
  provide({ location: { follow: (tell, signal) => void asked.push({ tell, signal }) } });
  const error = watchPositionError(() => {}, visit.signal);
  const taking = takePosition(visit.signal);
  // The agreement is looked up first.
  await new Promise((resolve) => setTimeout(resolve));
  document.body.dispatchEvent(new Event('input', { bubbles: true }));
  asked[0]!.tell('no signal');
  await taking;
  expect([said, newsLine.textContent]).toEqual([[], expect.stringContaining('Position not found')]);
  expect(error()).not.toBe('');
});
