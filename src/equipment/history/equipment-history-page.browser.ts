import { expect, test, vi } from 'vitest';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';

registerPages({ pageEquipmentHistory: () => import('./equipment-history-page.ts') });

test.each([
  ['of a server in trouble', 500, 'could not be loaded'],
  ['with something else in its place', { equipmentHistoryData: 'Error' }, 'could not be loaded'],
  ['that there is none', { success: false }, 'No history data'],
  ['that leaves out the empty history', { success: true }, 'No history data'],
])('after a reply %s, the page says so', async (_, reply, words) => {
  await startClient({
    server: ({ subTT }) => (subTT === 'GetEquipmentHistory' ? reply : { success: true, data: [] }),
  });
  await resetTo(['pageEquipmentHistory', { id: '71', name: 'Pump' }]);
  await vi.waitFor(() => expect(document.body.textContent).toContain(words));
});
