/**
 * Keeps the data of different servers and organizations apart, since the same user id is another person in
 * each of them. Whoever logs in to another one starts with empty lists. The data of the first one, unsent
 * work included, is set aside until the next log-in there.
 *
 * A user's data belongs to their home, the server where they first logged in. If their organization moves to
 * another server, they keep this home, and new users of the organization get it, too. At a server that is the
 * home of another organization already, the home's name ends in the organization's id.
 */
import { defaultEndpoint } from '../../core/session/endpoint.ts';
import type { Session } from '../../core/session/session.ts';
import { decodeSession } from '../../core/session/session-decode.ts';
import { SETTINGS } from '../../core/session/settings.ts';
import { checkWhole, transact } from '../../core/store/database.ts';
import { announce, VALUES } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { Stored } from '../../core/store/stored.ts';
import { record, type Fields } from '../../core/text/decode.ts';
import { RATING_KEYS } from '../notices/rating.ts';

type Homes = Readonly<Record<string, string>>;

/** The home of each user of this device, and of each organization. */
const homes = new Stored<Homes>('homes', (json) => record(json) as Homes, {});

/** Names a user by the server where they log in, which never changes, and by their organization. */
const account = (login: string, { pmoId }: Session) =>
  `${defaultEndpoint().endpoint} ${login.toLowerCase()} of ${pmoId}`;
/** Names an organization by its id and its present server. */
const organization = ({ pmoId, endpoint }: Session) => `organization ${pmoId} at ${endpoint}`;

/** The home of the user who is logging in; undefined if it is the server that the reply names. */
export async function homeOf(login: string, reply: Fields): Promise<string | undefined> {
  const all = await homes.read();
  const session = decodeSession(reply, defaultEndpoint(), '');
  const known = all[account(login, session)] ?? all[organization(session)];
  return known ?? homeBesideOthers(all, session);
}

/**
 * The first user of an organization gets a home of its own if another organization has this server as home.
 */
function homeBesideOthers(all: Homes, { endpoint, pmoId }: Session): string | undefined {
  const isTaken = Object.entries(all).some(
    ([name, home]) => home === endpoint && /^organization \S/.test(name),
  );
  return isTaken && pmoId ? `${endpoint}/${pmoId}` : undefined;
}

/** Stores the home of the current session's user, who has logged in under this name. */
export async function keepHome(login: string, session: Session): Promise<void> {
  const { home } = session;
  const [user, theirs] = [account(login, session), organization(session)];
  await tryStore(
    homes.update((all) =>
      all[user] === home && theirs in all ? all : { [theirs]: home, ...all, [user]: home },
    ),
  );
}

/** The key of the home whose values are in use. */
const IN_USE = 'homeInUse';
const ASIDE = 'aside ';

/** Keys that belong to the device, whatever the server. */
const SHARED: ReadonlySet<string> = new Set([
  IN_USE,
  'homes',
  'lastPMO',
  'shortPMO',
  'endpoint0',
  'isAutoUpdatesShown',
  'whatIsNewVersion',
  ...RATING_KEYS,
  ...SETTINGS,
]);

/** Sets the current values aside and restores those of this home. */
export async function switchHome(home: string): Promise<void> {
  const moved = await transact(VALUES, 'readwrite', async (transaction) => {
    const values = transaction.objectStore('values');
    const before = await values.get(IN_USE);
    if (before === home) return [];
    await values.put(home, IN_USE);
    if (before === undefined) return [];

    // Restored data may be old. Without change codes it is fetched again.
    await transaction.objectStore('codes').clear();
    const prefix = `${ASIDE}${home} `;
    const [keys, texts] = await Promise.all([values.getAllKeys(), values.getAll()]);
    checkWhole(texts);
    const moves = keys.flatMap((from, index) => {
      const text = texts[index]!;
      if (from.startsWith(prefix)) return { from, to: from.slice(prefix.length), text };
      if (SHARED.has(from) || from.startsWith(ASIDE)) return [];
      return { from, to: `${ASIDE}${before} ${from}`, text };
    });
    // All are deleted first, since a restored value may have the key of one that is set aside.
    await Promise.all(moves.map(({ from }) => values.delete(from)));
    await Promise.all(moves.map(({ to, text }) => values.put(text, to)));
    return moves.flatMap(({ from, to }) => [from, to]);
  });
  announce(moved);
}
