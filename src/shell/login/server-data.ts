/**
 * What is stored belongs to one server: at another one the same user id is somebody else. Whoever
 * logs in there starts with empty lists; what belongs to the first server is put aside, unsent work
 * with it, and is there again after the next login at that server.
 *
 * An organization that moves takes all this along: its users keep the home that they had, and who is
 * new among them shares it.
 */
import { defaultEndpoint } from '../../core/session/endpoint.ts';
import type { Session } from '../../core/session/session.ts';
import { decodeSession } from '../../core/session/session-decode.ts';
import { SETTINGS } from '../../core/session/settings.ts';
import { transact } from '../../core/store/database.ts';
import { announce, VALUES } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { Stored } from '../../core/store/stored.ts';
import { record, type Fields } from '../../core/text/decode.ts';
import { RATING_KEYS } from '../notices/rating.ts';

/** The home of each user of this device, and of each organization. */
const homes = new Stored<Readonly<Record<string, string>>>(
  'homes',
  (json) => record(json) as Record<string, string>,
  {},
);

/** By the server where they log in, which never moves. With another organization they are somebody else. */
const account = (login: string, { pmoId }: Session) => `${olderAccount(login)} of ${pmoId}`;
/** As earlier releases kept it. */
const olderAccount = (login: string) => `${defaultEndpoint().endpoint} ${login.toLowerCase()}`;
/** By the server where it is now. */
const organization = (session: Session) => organizationAt(session) + session.endpoint;
/** Its name begins so, wherever it is. */
const organizationAt = ({ pmoId }: Session) => `organization ${pmoId} at `;

/** Undefined for a user who is new here, as all their colleagues are. */
export async function homeOf(login: string, reply: Fields): Promise<string | undefined> {
  const all = await homes.read();
  const session = decodeSession(reply, defaultEndpoint(), '');
  const older = all[olderAccount(login)];
  const isSameOrganization = Object.entries(all).some(
    ([name, home]) => home === older && name.startsWith(organizationAt(session)),
  );
  return all[account(login, session)] ?? (isSameOrganization ? older : all[organization(session)]);
}

/** Once the user of the held session has logged in under this name. */
export async function keepHome(login: string, session: Session): Promise<void> {
  const { home } = session;
  const [user, theirs] = [account(login, session), organization(session)];
  await tryStore(
    homes.update((all) =>
      all[user] === home && theirs in all ? all : { [theirs]: home, ...all, [user]: home },
    ),
  );
}

/** The server whose values are in use. */
const IN_USE = 'openServer';
const ASIDE = 'aside ';

/** What belongs to the device, whatever the server. */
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

/** Puts the values of this home in the place of all others. */
export async function switchHome(home: string): Promise<void> {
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
