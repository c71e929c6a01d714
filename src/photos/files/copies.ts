/**
 * The copies of the server's files on this device, and the room that they have: a budget of their own,
 * whatever the browser promises. They make way for all that a user saves.
 */
import { getPMO, ownerOf } from '../../core/session/session.ts';
import { singleFlight } from '../../core/single-flight.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { Stored } from '../../core/store/stored.ts';
import { record } from '../../core/text/decode.ts';
import { exec } from '../../device/bridge.ts';
import { StorageFailure } from '../../device/services.ts';

const COPIES = 'cache-';
/**
 * In bytes, for the copies of all users of the device. Some browsers clear all that is kept once the disk is
 * full, which none foretells, whatever it has promised.
 */
const BUDGET = 40_000_000;
/** In bytes: so much makes way at once, and so far files that were on their way may go beyond the budget. */
const STEP = 10_000_000;
const A_DAY = 24 * 60 * 60 * 1000;

/** What a full disk had room for, and when: it is not tried again at every start. */
const found = new Stored<{ readonly room: number; readonly at: number }>(
  'roomForCopies',
  (json) => {
    const { room, at } = record(json);
    return { room: Number(room), at: Number(at) };
  },
  { room: BUDGET, at: 0 },
);

async function budget(): Promise<number> {
  const { room, at } = await found.read();
  return Math.abs(Date.now() - at) < A_DAY ? Math.min(room, BUDGET) : BUDGET;
}

export const isAtServer = (path: string) => path.startsWith('/');

export const addressOf = (path: string) => (isAtServer(path) ? ownCopies() + path : path);

/** Begins the addresses of the user's copies. They stay when the organization moves to another server. */
export const ownCopies = () => `${COPIES}${ownerOf(getPMO())} `;

type Copy = readonly [address: string, size: number];

/** In bytes, by the last count and what was kept since; undefined before the first one. */
let used: number | undefined;

async function count(): Promise<readonly Copy[]> {
  const copies = [...(await exec('Files', 'sizes', [COPIES]))];
  used = copies.reduce((sum, [, size]) => sum + size, 0);
  return copies;
}

/** Whether there is room for one more copy. */
export async function hasRoom(): Promise<boolean> {
  if (used === undefined) await count();
  return used! < (await budget());
}

/** Files that the budget had no room for: without this they would be fetched again at every look. */
const tooLarge = new Set<string>();

export const isTooLarge = (path: string) => tooLarge.has(addressOf(path));

/** A copy is kept if there is room. The first that meets the end of the disk is the last for a day. */
export async function keepCopy(address: string, file: File): Promise<void> {
  if (!(await hasRoom())) return;
  if (used! + file.size > BUDGET + STEP) {
    tooLarge.add(address);
    return;
  }
  try {
    await exec('Files', 'write', [file, address]);
    used! += file.size;
  } catch (error) {
    if (!(error instanceof StorageFailure)) throw error;
    if (error.reason === 'full') await tryStore(evictCopies());
  }
}

/** Removes the first of these copies until there is so much more room; false when there were none. */
async function removeSome(copies: readonly Copy[], bytes: number): Promise<boolean> {
  const gone: string[] = [];
  let freed = 0;
  for (const [address, size] of copies) {
    if (freed >= bytes) break;
    gone.push(address);
    freed += size;
  }
  if (gone.length === 0) return false;
  await exec('Files', 'remove', gone);
  used! -= freed;
  return true;
}

/**
 * For what a user saves on a full disk. Copies of former users go first, then the largest: thumbnails
 * hardly help. What they leave is not filled again. False when there are none.
 */
export const evictCopies = singleFlight(async () => {
  const own = ownCopies();
  const isOwn = ([address]: Copy) => Number(address.startsWith(own));
  const copies = (await count()).toSorted(
    (one, other) => isOwn(one) - isOwn(other) || other[1] - one[1],
  );
  const hasMore = await removeSome(copies, STEP);
  // Whoever waits for the room can't wait for this, which needs some itself.
  void tryStore(found.write({ room: used!, at: Date.now() }));
  return hasMore;
});

/**
 * For files that are fetched in the order in which they matter: answers whether there is room for one.
 * Where the budget is used up, copies make way that matter less; those of former users go first.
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

  async function makeWayFor(place: number): Promise<void> {
    const lesser = (await count())
      .filter(([address]) => placeOf(address) > place)
      .toSorted(([one], [other]) => placeOf(other) - placeOf(one));
    await removeSome(lesser, used! - (await budget()) + 1);
  }

  await count();
  if (used! > (await budget()) + STEP) await makeWayFor(-1);
  // One after the other: two that count the same would take for free what only one of them has freed.
  let making: Promise<void> = Promise.resolve();
  return async (path) => {
    if (!(await hasRoom())) {
      making = making.then(() => makeWayFor(placeOf(addressOf(path))));
      await making;
    }
    return hasRoom();
  };
}
