import { expect, test, vi } from 'vitest';
import { RequestFailure } from '../core/requests/failure.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { registerDataModule } from '../sync/modules.ts';
import { startClient } from '../testing/client.ts';
import { refreshIndicator } from './refresh-indicator.ts';

registerDataModule({
  name: 'pms',
  allowed: () => true,
  loaders: {},
  refresh: { text: 'PM Tasks', loaders: [] },
});

test.each([
  ['is still there', [STRINGS.BAD_RESPONSE]],
  ['has left the page', []],
])(
  'after a refresh, who %s hears that what the page shows can’t be read: %j',
  async (where, expected) => {
    const { said } = await startClient({
      session: { manualSyncEnabled: true },
      server: () => ({}),
    });
    const button = document.body.appendChild(document.createElement('button'));
    button.id = 'refreshIndicatorTest';
    const visit = new AbortController();
    const reading = Promise.withResolvers<void>();
    const afterRefresh = vi.fn(() => reading.promise);
    refreshIndicator(button.id, 'pms', visit.signal, afterRefresh);
    button.click();
    await vi.waitFor(() => expect(afterRefresh).toHaveBeenCalled());
    if (where !== 'is still there') visit.abort();
    reading.reject(new RequestFailure('refused'));
    await vi.waitFor(() => expect(button.hasAttribute('aria-busy')).toBe(false));
    expect(said).toEqual(expected);
    button.remove();
  },
);
