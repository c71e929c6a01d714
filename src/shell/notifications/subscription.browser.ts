import { render } from 'lit-html';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { loadConfig } from '../../core/session/config.ts';
import { device } from '../../device/bridge.ts';
import { startClient } from '../../testing/client.ts';
import { keepSubscribed, notificationOffer } from './subscription.ts';

test('Who blocks notifications is told where to allow them, and gets them once they have', async () => {
  await startClient({ server: () => ({ pushKey: 'BCVx' }) });
  await loadConfig();
  const permission = vi.spyOn(device.push, 'permission').mockResolvedValue('default');
  vi.spyOn(device.push, 'subscribe').mockImplementation(async () => {
    permission.mockResolvedValue('denied');
    return '';
  });
  const holder = document.body.appendChild(document.createElement('div'));
  const { signal } = new AbortController();
  async function open(): Promise<void> {
    const offer = await notificationOffer(signal);
    const draw = () => void render(offer(draw), holder);
    draw();
  }
  await open();
  await page.getByRole('button', { name: 'Turn On Notifications' }).click();
  const where = page.getByText('Please allow them in the settings of your phone or browser');
  await expect.element(where).toBeVisible();
  await open();
  await expect.element(where).toBeVisible();

  const logIn = vi.fn(async () => true);
  const persist = vi.spyOn(device.storage, 'persist');
  permission.mockClear();
  keepSubscribed(signal, logIn);
  await vi.waitFor(() => expect(permission).toHaveBeenCalled());
  vi.spyOn(device.push, 'subscribe').mockResolvedValue('allowed');
  vi.spyOn(device.push, 'subscription').mockResolvedValue('allowed');
  permission.mockResolvedValue('granted');
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.element(where).not.toBeInTheDocument();
  await vi.waitFor(() => expect(logIn).toHaveBeenCalled());
  expect(persist).toHaveBeenCalledOnce();
});

test('Once notifications are allowed, the browser is asked to persist the data, though none can come yet', async () => {
  const { said } = await startClient({ server: () => ({ pushKey: 'BCVx' }) });
  await loadConfig();
  vi.spyOn(device.push, 'permission').mockResolvedValue('default');
  vi.spyOn(device.push, 'subscribe').mockRejectedValue(new Error('no push service'));
  const persist = vi.spyOn(device.storage, 'persist');
  const holder = document.createElement('div');
  const offer = await notificationOffer(new AbortController().signal);
  const draw = () => void render(offer(draw), holder);
  draw();
  holder.querySelector('button')!.click();
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(persist).toHaveBeenCalledOnce();
});
