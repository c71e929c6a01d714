import { render } from 'lit-html';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { loadConfig } from '../../core/session/config.ts';
import { device } from '../../device/bridge.ts';
import { startClient } from '../../testing/client.ts';
import { notificationOffer } from './subscription.ts';

test('Who blocks notifications is told where to allow them, then and later', async () => {
  await startClient({ server: () => ({ pushKey: 'BCVx' }) });
  await loadConfig();
  const permission = vi.spyOn(device.push, 'permission').mockResolvedValue('default');
  vi.spyOn(device.push, 'subscribe').mockImplementation(async () => {
    permission.mockResolvedValue('denied');
    return '';
  });
  const holder = document.body.appendChild(document.createElement('div'));
  async function open(): Promise<void> {
    const offer = await notificationOffer();
    const draw = () => void render(offer(draw), holder);
    draw();
  }
  await open();
  await page.getByRole('button', { name: 'Turn On Notifications' }).click();
  const where = page.getByText('Please allow them in the settings of your phone or browser');
  await expect.element(where).toBeVisible();
  await open();
  await expect.element(where).toBeVisible();
});

test('Once notifications are allowed, the browser is asked to persist the data, though none can come yet', async () => {
  const { said } = await startClient({ server: () => ({ pushKey: 'BCVx' }) });
  await loadConfig();
  vi.spyOn(device.push, 'permission').mockResolvedValue('default');
  vi.spyOn(device.push, 'subscribe').mockRejectedValue(new Error('no push service'));
  const persist = vi.spyOn(device.storage, 'persist');
  const holder = document.createElement('div');
  const offer = await notificationOffer();
  const draw = () => void render(offer(draw), holder);
  draw();
  holder.querySelector('button')!.click();
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(persist).toHaveBeenCalledOnce();
});
