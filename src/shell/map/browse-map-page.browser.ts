import { expect, onTestFinished, test, vi } from 'vitest';
import { setOnline } from '../../core/requests/online.ts';
import { loadConfig } from '../../core/session/config.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { find } from '../../testing/screen.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageBrowseMap: () => import('./browse-map-page.ts'),
});

test('a map that can’t come says so, and whether it needs a network, and keeps what has come of it', async () => {
  await startClient({ server: () => ({ mapTiles: 'data:,{z}/{x}/{y}' }) });
  await loadConfig();
  await resetTo('pageMenu');
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
  await transition('pageBrowseMap', {
    header: 'Harbor\nFloor 4',
    address: '12 Mill Street\nSalem',
    position: { latitude: 45.5, longitude: -122.6 },
  });
  const tile = await vi.waitFor(
    () => find('map_canvas')!.querySelector('img') ?? expect.fail('No tile'),
  );
  const says = () => find('map_canvas')!.textContent;
  // The tile's address leads nowhere.
  await vi.waitFor(() => expect(says()).toContain('can’t be loaded'));
  setOnline(false);
  expect(says()).toContain('needs a network');
  expect(tile.isConnected).toBe(true);
  expect(find('mapWords')!.textContent).toContain('12 Mill Street');
  setOnline(true);
  expect(says()).not.toContain('needs a network');
});
