import { expect, onTestFinished, test, vi } from 'vitest';
import { webPush } from './push.ts';

const never = new Promise<never>(() => {});

test.each<[string, () => Promise<unknown>]>([
  ['fails', () => Promise.reject(new Error('push service not available'))],
  ['never answers', () => never],
])(
  'nobody waits for long where the browser %s when it is asked for notifications',
  async (_, answer) => {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    vi.setTimerTickMode('nextTimerAsync');
    const getRegistration = vi.spyOn(navigator.serviceWorker, 'getRegistration');
    onTestFinished(() => {
      vi.useRealTimers();
      getRegistration.mockRestore();
    });
    getRegistration.mockResolvedValue({
      pushManager: { getSubscription: answer },
    } as unknown as ServiceWorkerRegistration);
    expect(await webPush.subscription()).toBe('');
    getRegistration.mockImplementation(answer as never);
    expect(await webPush.subscription()).toBe('');
    expect(await webPush.permission()).toBeUndefined();
  },
);
