import { expect, test, vi } from 'vitest';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { Search } from './search.ts';

const page = async () => ({ markup: '<h1>Page</h1>' });
registerPages({ pageEqSearch: page, pageEqRecord: page });

test.each([
  ['waits', ['Go online to download equipment records for this building']],
  ['is entering new equipment by then', []],
])(
  'The choice of a building shows that the server is asked, and who %s hears that it can’t be: %j',
  async (what, expected) => {
    const answer = Promise.withResolvers<undefined>();
    const { said } = await startClient({ server: () => answer.promise });
    // The last sign of the server is too old.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
    await resetTo(['pageEqSearch', { code: '' }]);
    const search = new Search('', () => {}, new AbortController().signal);
    const chosen = search.chooseBuilding({ buildingId: '40' });
    await vi.waitFor(() => expect(search.download).toEqual({}));
    if (what !== 'waits') await transition('pageEqRecord', { buildingId: '40', code: '' });
    answer.resolve(undefined);
    await chosen;
    vi.useRealTimers();
    expect([said, search.building.buildingId, search.download]).toEqual([expected, '', undefined]);
  },
);
