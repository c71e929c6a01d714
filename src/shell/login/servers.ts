/**
 * What is stored belongs to one server: at another one the same user id is somebody else. Whoever
 * logs in there starts with empty lists; what belongs to the first server is put aside, unsent work
 * with it, and is there again after the next login at that server.
 *
 * An organization that moves takes all this along: its users keep the home that they had.
 */
import { defaultEndpoint } from '../../core/session/endpoint.ts';
import { SETTINGS } from '../../core/session/settings.ts';
import { transact } from '../../core/store/database.ts';
import { announce, VALUES } from '../../core/store/store.ts';
import { ifRoom } from '../../core/store/room.ts';
import { Stored } from '../../core/store/stored.ts';
import { record } from '../../core/text/decode.ts';
import { RATING_KEYS } from '../notices/rating.ts';

/** By the server where they log in and their login name: the home of each user of this device. */
const homes = new Stored<Readonly<Record<string, string>>>(
  'homes',
  (json) => record(json) as Record<string, string>,
  {},
);

const account = (login: string) => `${defaultEndpoint().endpoint} ${login.toLowerCase()}`;

/** Undefined for a user who is new here. */
export async function homeOf(login: string): Promise<string | undefined> {
  return (await homes.read())[account(login)];
}

export async function keepHome(login: string, home: string): Promise<void> {
  const name = account(login);
  await ifRoom(homes.update((all) => (all[name] === home ? all : { ...all, [name]: home })));
}

/** The server whose values are in use. */
const IN_USE = 'openServer';
const ASIDE = 'aside ';

/** What belongs to the device, whatever the server. */
const SHARED: ReadonlySet<string> = new Set([
  IN_USE,
  'homes',
  'lastPMO',
  'endpoint0',
  'isAutoUpdatesShown',
  'whatIsNewVersion',
  ...RATING_KEYS,
  ...SETTINGS,
]);

/** Puts the values of this home in the place of all others. */
export async function useHome(home: string): Promise<void> {
  const moved = await transact(VALUES, 'readwrite', async (transaction) => {
    const values = transaction.objectStore('values');
    const before = await values.get(IN_USE);
    if (before === home) return [];
    await values.put(home, IN_USE);
    if (before === undefined) return [];

    // What comes back may be old: it is read anew.
    await transaction.objectStore('codes').clear();
    const coming = `${ASIDE}${home} `;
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
