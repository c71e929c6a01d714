/**
 * Stores copies of the server's files on this device, within a budget of their own. They are evicted when
 * there is no room for what a user saves.
 */
import { CONST } from '../../core/constants.ts';
import { getPMO, ownerOf } from '../../core/session/session.ts';
import { singleFlight } from '../../core/single-flight.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { Stored } from '../../core/store/stored.ts';
import { record } from '../../core/text/decode.ts';
import { device } from '../../device/bridge.ts';
import { StorageFailure } from '../../device/services.ts';

const COPIES = 'cache-';
/**
 * In bytes, for the copies of all users of the device. Some browsers delete all stored data when the disk is
 * full, and how much space is left can't be known, whatever they report.
 */
const BUDGET = 40_000_000;
/** In bytes: how much is evicted at once, and how far running downloads may exceed the budget. */
const STEP = 10_000_000;

/** The room for copies when the disk was last full, and when that was: it isn't filled again for a day. */
const roomWhenFull = new Stored<{ readonly room: number; readonly at: number }>(
  'roomForCopies',
  (json) => {
    const { room, at } = record(json);
    return { room: Number(room), at: Number(at) };
  },
  { room: BUDGET, at: 0 },
);

async function budget(): Promise<number> {
  const { room, at } = await roomWhenFull.read();
  return Math.abs(Date.now() - at) < CONST.ONE_DAY ? Math.min(room, BUDGET) : BUDGET;
}

export const isAtServer = (path: string) => path.startsWith('/');

export const addressOf = (path: string) => (isAtServer(path) ? ownCopies() + path : path);

/** The prefix of the user's copies. It stays the same if the organization moves to another server. */
export const ownCopies = () => `${COPIES}${ownerOf(getPMO())} `;

type Copy = readonly [address: string, size: number];

/** In bytes: the last count, updated with each change since. Undefined before the first count. */
let used: number | undefined;

async function count(): Promise<readonly Copy[]> {
  const copies = [...(await device.files.sizes(COPIES))];
  used = copies.reduce((sum, [, size]) => sum + size, 0);
  return copies;
}

/** Whether there is room for one more copy. */
export async function hasRoom(): Promise<boolean> {
  if (used === undefined) await count();
  return used! < (await budget());
}

/** Files that don't fit into the budget, remembered so that they aren't downloaded again and again. */
const tooLarge = new Set<string>();

export const isTooLarge = (path: string) => tooLarge.has(addressOf(path));

/** Stores a copy if there is room. If the disk is full, no more copies are added for a day. */
export async function keepCopy(address: string, file: File): Promise<void> {
  if (!(await hasRoom())) return;
  if (used! + file.size > BUDGET + STEP) {
    tooLarge.add(address);
    return;
  }
  try {
    await device.files.write(file, address);
    used! += file.size;
  } catch (error) {
    if (!(error instanceof StorageFailure)) throw error;
    if (error.reason === 'full') await tryStore(evictCopies());
  }
}

/** Evicts copies in this order until so many bytes are free. False if there were none. */
async function removeSome(copies: readonly Copy[], bytes: number): Promise<boolean> {
  const gone: string[] = [];
  let freed = 0;
  for (const [address, size] of copies) {
    if (freed >= bytes) break;
    gone.push(address);
    freed += size;
  }
  if (gone.length === 0) return false;
  await device.files.remove(...gone);
  used! -= freed;
  return true;
}

/**
 * Makes room on a full disk for what a user saves. Evicts copies of former users first, then the largest
 * ones, and lowers the budget for a day. False if there are no copies.
 */
export const evictCopies = singleFlight(async () => {
  const own = ownCopies();
  const isOwn = ([address]: Copy) => Number(address.startsWith(own));
  const copies = (await count()).toSorted(
    (one, other) => isOwn(one) - isOwn(other) || other[1] - one[1],
  );
  const hasMore = await removeSome(copies, STEP);
  // Not awaited: it needs room itself, and so would wait for this eviction.
  void tryStore(roomWhenFull.write({ room: used!, at: Date.now() }));
  return hasMore;
});

/**
 * For files that are downloaded in order of priority. Returns a function that says whether there is room for
 * one. If the budget is used up, it evicts copies of lower priority, those of former users first.
 */
export async function evictByPriority(
  paths: readonly string[],
): Promise<(path: string) => Promise<boolean>> {
  const places = new Map(
    paths.map((path, place) => [addressOf(path), place] as const).toReversed(),
  );
  const own = ownCopies();
  const placeOf = (address: string) =>
    places.get(address) ?? paths.length + (address.startsWith(own) ? 0 : 1);

  async function evictBelow(place: number): Promise<void> {
    const lesser = (await count())
      .filter(([address]) => placeOf(address) > place)
      .toSorted(([one], [other]) => placeOf(other) - placeOf(one));
    await removeSome(lesser, used! - (await budget()) + 1);
  }

  await count();
  if (used! > (await budget()) + STEP) await evictBelow(-1);
  // One eviction at a time: two at once would both count on the same room.
  let evicting: Promise<void> = Promise.resolve();
  return async (path) => {
    if (!(await hasRoom())) {
      evicting = evicting.then(() => evictBelow(placeOf(addressOf(path))));
      await evicting;
    }
    return hasRoom();
  };
}
