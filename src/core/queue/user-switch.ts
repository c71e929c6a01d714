/**
 * Who comes and goes. Each user's writes wait for their own next login; what the previous user left
 * behind is sent with their old session before another one logs in, as long as it still lives.
 */
import { CONST } from '../constants.ts';
import { transact, type Call } from '../store/database.ts';
import { tryStore } from '../store/try-store.ts';
import { RequestFailure } from '../requests/failure.ts';
import { getPMO, ownerOf, type Session } from '../session/session.ts';
import { reviveSession, setQueueUser, setAccepted, clearQueueUser, type User } from './access.ts';
import { forgetOldBackups } from './lost.ts';
import { drain } from './sending/drain.ts';
import { forgetOldChanges } from './table.ts';

/**
 * Lets the user of the held session use the queue. Their writes are kept from now on, and sent once
 * the server lets them in. A log-out of theirs that still waits would end this session: it goes.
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
 * The same login with another number is the same person, whose account was made anew: what they have left
 * under the old one is theirs, and nobody else could have it sent. With another organization they are somebody else.
 */
async function takeOver(login: string): Promise<void> {
  const { home, pmoId: current } = getPMO();
  const isTheirs = ({ login: name, pmoId = current }: Call) =>
    isSame(name, login) && pmoId === current;
  const owner = ownerOf(getPMO());
  // All other users of this server.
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

/** The server has accepted the user's login in this run. */
export function allowSending(): void {
  setAccepted(true);
  void drain();
}

/** The login names of others whose changes wait on this device: of all, or of whoever had the held session. */
export async function getOldUsers(login: string, which: 'all' | 'last' = 'all'): Promise<string[]> {
  const last = ownerOf(getPMO());
  const names = await transact(['calls'], 'readonly', async (transaction) => {
    const found = new Set<string>();
    const calls = transaction.objectStore('calls').index('bucket');
    let cursor = await calls.openCursor(null, 'nextunique');
    while (cursor) {
      const { owner, bucket, login: name } = cursor.value;
      if (bucket !== 'logout' && (which === 'all' || owner === last)) found.add(name);
      cursor = await cursor.continue();
    }
    return [...found];
  });
  return names.filter((name) => !isSame(name, login));
}

/**
 * Sends what the user of the held session has left behind, once a read has shown that it still lives.
 * The next one waits ten seconds at most, whatever it is that takes so long.
 */
export async function flushOldUser(): Promise<void> {
  setQueueUser({ login: '', logIn: async () => false, isLeaving: true });
  const patience = setTimeout(clearQueueUser, CONST.TEN_SECONDS);
  await drain();
  clearTimeout(patience);
}

/**
 * For a read that the server has denied to this session: logs the user in once more when it was dead.
 * Answers whether it makes sense to ask again.
 */
export async function renewSession(denied: Session): Promise<boolean> {
  if (getPMO().QTOK === denied.QTOK) {
    try {
      if ((await reviveSession()) !== 'renewed') return false;
    } catch (error) {
      if (error instanceof RequestFailure) return false;
      throw error;
    }
  }
  return ownerOf(getPMO()) === ownerOf(denied);
}
