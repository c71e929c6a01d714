/**
 * What is stored belongs to one server: at another one the same user id is somebody else. Whoever
 * logs in there starts with empty lists; what belongs to the first server is put aside, unsent work
 * with it, and is there again after the next login at that server.
 */
import { transact } from '../../core/store/database.ts';
import { announce, VALUES } from '../../core/store/store.ts';
import { SETTINGS } from '../settings/settings.ts';

/** The server whose values are in use. */
const OPEN = 'openServer';
const ASIDE = 'aside ';

/** What belongs to the device, whatever the server. */
const SHARED: ReadonlySet<string> = new Set([
  OPEN,
  'lastPMO',
  'endpoint0',
  'isAutoUpdatesShown',
  'whatIsNewVersion',
  ...SETTINGS,
]);

export async function openServer(server: string): Promise<void> {
  const moved = await transact(VALUES, 'readwrite', async (transaction) => {
    const values = transaction.objectStore('values');
    const before = await values.get(OPEN);
    if (before === server) return [];
    await values.put(server, OPEN);
    if (before === undefined) return [];

    // What comes back may be old: it is read anew.
    await transaction.objectStore('codes').clear();
    const coming = `${ASIDE}${server} `;
    const [keys, texts] = await Promise.all([values.getAllKeys(), values.getAll()]);
    const moves = keys.flatMap((from, index) => {
      const text = texts[index]!;
      if (from.startsWith(coming)) return { from, to: from.slice(coming.length), text };
      if (SHARED.has(from) || from.startsWith(ASIDE)) return [];
      return { from, to: `${ASIDE}${before} ${from}`, text };
    });
    // All are taken out first: what comes may have the key of what goes.
    await Promise.all(moves.map(({ from }) => values.delete(from)));
    await Promise.all(moves.map(({ to, text }) => values.put(text, to)));
    return moves.flatMap(({ from, to }) => [from, to]);
  });
  announce(moved);
}
