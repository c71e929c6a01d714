/**
 * What the server has taken of the changes that tell all of something. Two phones that leave a basement
 * together may each ask for a record before the other has told of it: the later one takes back then what the
 * earlier one has changed. So each is kept until somebody has looked whether that has happened.
 */
import { getPMO } from '../../session/session.ts';
import { tryStore } from '../../store/try-store.ts';
import { Stored } from '../../store/stored.ts';
import type { Parameters } from '../../requests/builders.ts';
import { closesRecord, isSameRecord, touchedParts } from '../touched-parts.ts';
import type { QueuedWrite } from '../write.ts';

export interface AcceptedChange {
  /** As it would go out `again`. */
  readonly write: QueuedWrite;
  readonly at: number;
}

type All = Readonly<Record<string, AcceptedChange>>;

const taken = new Stored<All>(
  () => `taken_${getPMO().id}`,
  (json) => json as All,
  {},
);

export const acceptedChanges = async () => Object.values(await taken.read());

/** The step that forgets it, unless the user has changed the same again since. */
export const forgetAccepted = ({ write, at }: AcceptedChange) =>
  taken.step((all) => without(all, (key, one) => key === keyOf(write) && one.at === at));

/** To be called with each change that the server has taken, as it was told, and as the user has made it. */
export async function rememberAccepted(told: QueuedWrite, made: QueuedWrite): Promise<void> {
  // The server may have had the same already, from another phone or since its answer was lost: it is the user's, too.
  const isNew = (name: string) => [told, made].some((write) => changes(write, name));
  const follow = (all: All) => followed(all, told, isNew);
  const all = await taken.read();
  if (follow(all) !== all) await tryStore(taken.update(follow));
}

const changes = ({ before = {}, after, parameters }: QueuedWrite, name: string) =>
  String((after ?? parameters)[name]) !== String(before[name]);

const keyOf = (write: QueuedWrite) => `${write.about} ${touchedParts(write).join()}`;

function without(all: All, isGone: (key: string, one: AcceptedChange) => boolean): All {
  const left = Object.entries(all).filter(([key, one]) => !isGone(key, one));
  return left.length === Object.keys(all).length ? all : Object.fromEntries(left);
}

function followed(all: All, told: QueuedWrite, isNew: (name: string) => boolean): All {
  if (closesRecord(told)) return without(all, (_, { write }) => isSameRecord(write, told));
  const { before, after, parameters, ...write } = told;
  if (!before) return all;
  const own = keyOf(told);
  const left = settled(all, told, isNew);
  // What can't be told again stands for what was told before it.
  if (!after) return without(left, (key) => key === own);
  if (!Object.keys({ ...before, ...after }).some(isNew)) return left;

  const last = left[own]?.write;
  const wasTold = (name: string) => name in { ...last?.before, ...last?.again };
  const isOlder = (name: string) => !isNew(name) && wasTold(name);
  const names = Object.keys({ ...last?.before, ...last?.again, ...before, ...after });
  const others = Object.entries(parameters).filter(([name]) => !names.includes(name));
  const again: QueuedWrite = {
    ...write,
    parameters: Object.fromEntries(others),
    before: pick(names, (name) => (isOlder(name) ? last?.before : before)?.[name]),
    again: pick(names, (name) => (isOlder(name) ? last?.again : after)?.[name]),
  };
  return { ...left, [own]: { write: again, at: Date.now() } };
}

/** What the user has changed since in another way is as they want it. */
function settled(all: All, told: QueuedWrite, isNew: (name: string) => boolean): All {
  const isSettled = ({ write }: AcceptedChange) =>
    isSameRecord(write, told) && Object.keys({ ...write.before, ...write.again }).some(isNew);
  if (!Object.values(all).some(isSettled)) return all;
  return Object.fromEntries(
    Object.entries(all).map(([key, one]) => {
      if (!isSettled(one)) return [key, one];
      const { before = {}, again = {} } = one.write;
      const names = Object.keys({ ...before, ...again });
      const left = pick(names, (name) => (isNew(name) ? before : again)[name]);
      return [key, { ...one, write: { ...one.write, again: left } }];
    }),
  );
}

function pick(names: readonly string[], valueOf: (name: string) => Parameters[string] | undefined) {
  const all = names.map((name) => [name, valueOf(name)] as const);
  return Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Parameters;
}
