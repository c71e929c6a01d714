/**
 * What happens to the queue when users log in and out. Each user's calls wait for their own next log-in.
 * Calls of the previous user are sent before the next one comes in, as long as the old session lasts.
 */
import { CONST } from '../constants.ts';
import { transact, type Call } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { getPMO, ownerOf } from '../session/session.ts';
import { setQueueUser, setAccepted, clearQueueUser, type User } from './access.ts';
import { forgetOldBackups } from './lost-values.ts';
import { drain } from './sending/drain.ts';
import { forgetOldChanges } from './table.ts';

/**
 * Opens the queue for the user of the current session: their calls are stored from now on, and sent once the
 * server has accepted them. A waiting log-out of theirs is removed, since it would end this session.
 */
export async function openQueue(user: User): Promise<void> {
  setQueueUser(user);
  await tryStore(takeOver(user.login));
  await transact(['calls'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls');
    const logouts = await calls.index('bucket').getAllKeys([ownerOf(getPMO()), 'logout']);
    for (const number of logouts) await calls.delete(number);
  });
  await Promise.all([forgetOldChanges(), forgetOldBackups()]);
}

/**
 * If the same log-in name comes back with another user id, its account was created anew. The calls of the old
 * account are taken over, since nobody else could send them; but not those for another organization.
 */
async function takeOver(login: string): Promise<void> {
  const { home, pmoId: current } = getPMO();
  const isTheirs = ({ login: name, pmoId }: Call) => isSame(name, login) && pmoId === current;
  const owner = ownerOf(getPMO());
  // All other users of the same server.
  const others = [
    IDBKeyRange.bound(`${home} `, owner, false, true),
    IDBKeyRange.bound(owner, `${home}!`, true, true),
  ];
  await transact(['calls', 'refused'], 'readwrite', async (transaction) => {
    const calls = transaction.objectStore('calls').index('owner');
    const refused = transaction.objectStore('refused').index('owner');
    for (const range of others) {
      for (let at = await calls.openCursor(range); at; at = await at.continue()) {
        if (isTheirs(at.value)) await at.update({ ...at.value, owner });
      }
      for (let at = await refused.openCursor(range); at; at = await at.continue()) {
        const { call } = at.value;
        if (isTheirs(call)) {
          await at.update({ ...at.value, owner, call: { ...call, owner } });
        }
      }
    }
  });
}

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** The server has accepted the user's log-in in this run. */
export function allowSending(): void {
  setAccepted(true);
  void drain();
}

/** The log-in names of other users whose changes wait here: of all, or only of the last session's user. */
export async function getOldUsers(login: string, which: 'all' | 'last' = 'all'): Promise<string[]> {
  const last = ownerOf(getPMO());
  const names = (await changesOfAnybody())
    .filter((call) => !isSame(call.login, login) && (which === 'all' || call.owner === last))
    .map((call) => call.login);
  return [...new Set(names)];
}

interface Elsewhere {
  readonly isForOtherOrganization: boolean;
  /** Another address of the server, where the user was logged in. */
  readonly address: string | undefined;
}

/** Where changes of this user wait that their present log-in doesn't send. */
export async function changesElsewhere(login: string): Promise<Elsewhere> {
  const { pmoId, home } = getPMO();
  const own = (await changesOfAnybody()).filter((call) => isSame(call.login, login));
  const isHere = (call: Call) => call.pmoId === pmoId;
  const homes = own.filter(isHere).map(({ owner }) => owner.slice(0, owner.lastIndexOf(' ')));
  return {
    isForOtherOrganization: !own.every(isHere),
    address: homes.find((one) => one !== home)?.replace(/\/.*/, ''),
  };
}

/** The waiting calls of all authors, log-outs left out. */
async function changesOfAnybody(): Promise<Call[]> {
  const calls = await transact(['calls'], 'readonly', (transaction) =>
    transaction.objectStore('calls').index('owner').getAll(),
  );
  return calls.filter(({ bucket }) => bucket !== 'logout');
}

/**
 * Sends what the last session's user has left, if the session still lasts. The next user waits for ten
 * seconds at most.
 */
export async function flushOldUser(): Promise<void> {
  setQueueUser({ login: '', logIn: async () => false });
  const patience = setTimeout(clearQueueUser, CONST.TEN_SECONDS);
  await drain();
  clearTimeout(patience);
}
