/**
 * Remembers accepted changes for some seconds, for the repair of lost updates. Two phones that get a network
 * at the same moment may both read a record before either has sent its change: the later call then overwrites
 * the earlier one. After a pause in sending everything is forgotten, since whoever changes a record later
 * means it.
 */
import { CONST } from '../../constants.ts';
import { isRecent } from '../../recent.ts';
import { getPMO } from '../../session/session.ts';
import { tryStore } from '../../store/try-store.ts';
import { Stored } from '../../store/stored.ts';
import type { Parameters } from '../../requests/builders.ts';
import { record } from '../../text/decode.ts';
import { decodeWrite, encodeWrite } from '../older.ts';
import { closesRecord, isSameRecord, touchedParts } from '../touched-parts.ts';
import type { QueuedWrite } from '../write.ts';

export interface AcceptedChange {
  /** As it would be sent again. */
  readonly write: QueuedWrite;
  readonly at: number;
}

type All = Readonly<Record<string, AcceptedChange>>;

const withWrites = <From, To>(
  all: Readonly<Record<string, { readonly write: From; readonly at: number }>>,
  convert: (write: From) => To,
) =>
  Object.fromEntries(
    Object.entries(all).map(([key, { write, at }]) => [key, { write: convert(write), at }]),
  );

const stored = new Stored<All>(
  () => `taken_${getPMO().id}`,
  (json) => withWrites(record(json) as Record<string, { write: unknown; at: number }>, decodeWrite),
  {},
  (all) => withWrites(all, encodeWrite),
);

/** In milliseconds without an accepted change. */
const PAUSE = 20 * CONST.SECOND;

/** When a call was last accepted, whether its change is remembered or not; `key` stands for the user. */
let last = { key: '', at: 0 };

/** All of them, or none after such a pause. */
function stillRemembered(all: All): All {
  const times = Object.values(all).map(({ at }) => at);
  if (times.length === 0) return all;
  const lastSent = Math.max(last.key === stored.key ? last.at : 0, ...times);
  return isRecent(lastSent, PAUSE) ? all : {};
}

export const acceptedChanges = async () => Object.values(stillRemembered(await stored.read()));

/** The store operation that forgets a change, unless a newer one of the same parts was accepted since. */
export const forgetAccepted = ({ write, at }: AcceptedChange) =>
  stored.updateOp((all) => without(all, (key, one) => key === keyOf(write) && one.at === at));

/** Call this for each accepted change: `sent` is the rebased call, `made` the one that the user made. */
export async function rememberAccepted(sent: QueuedWrite, made: QueuedWrite): Promise<void> {
  // If the server had the same value already, the rebased call doesn't show it as changed.
  const isChangedByUser = (name: string) => [sent, made].some((write) => changes(write, name));
  const update = (accepted: All) => withChange(stillRemembered(accepted), sent, isChangedByUser);
  const all = await stored.read();
  if (update(all) !== all) await tryStore(stored.update(update));
  last = { key: stored.key, at: Date.now() };
}

const changes = ({ base = {}, target, parameters }: QueuedWrite, name: string) =>
  String((target ?? parameters)[name]) !== String(base[name]);

const keyOf = (write: QueuedWrite) => `${write.recordKey} ${touchedParts(write).join()}`;

function without(accepted: All, isGone: (key: string, one: AcceptedChange) => boolean): All {
  const left = Object.entries(accepted).filter(([key, one]) => !isGone(key, one));
  return left.length === Object.keys(accepted).length ? accepted : Object.fromEntries(left);
}

/**
 * Adds an accepted change to the remembered ones. If one of the same parts is among them, both are merged:
 * values that only the earlier one has changed stay as they are there. A closing removes all of its record.
 */
function withChange(
  accepted: All,
  sent: QueuedWrite,
  isChangedByUser: (name: string) => boolean,
): All {
  if (closesRecord(sent)) return without(accepted, (_, { write }) => isSameRecord(write, sent));
  const { base, target, parameters, ...write } = sent;
  if (!base) return accepted;
  const key = keyOf(sent);
  const left = withoutRevised(accepted, sent, isChangedByUser);
  // It must not be repeated, and replaces what was remembered of the same parts.
  if (!target) return without(left, (one) => one === key);
  if (!Object.keys({ ...base, ...target }).some(isChangedByUser)) return left;

  const remembered = left[key]?.write;
  const wasSent = (name: string) => name in { ...remembered?.base, ...remembered?.reapply };
  const isOlder = (name: string) => !isChangedByUser(name) && wasSent(name);
  const names = Object.keys({ ...remembered?.base, ...remembered?.reapply, ...base, ...target });
  const others = Object.entries(parameters).filter(([name]) => !names.includes(name));
  const toReapply: QueuedWrite = {
    ...write,
    parameters: Object.fromEntries(others),
    base: pick(names, (name) => (isOlder(name) ? remembered?.base : base)?.[name]),
    reapply: pick(names, (name) => (isOlder(name) ? remembered?.reapply : target)?.[name]),
  };
  return { ...left, [key]: { write: toReapply, at: Date.now() } };
}

/**
 * Without the values that the user has changed again since: `reapply` gets their `base`, so that there is
 * nothing to repair.
 */
function withoutRevised(
  accepted: All,
  sent: QueuedWrite,
  isChangedByUser: (name: string) => boolean,
): All {
  const isRevised = ({ write }: AcceptedChange) =>
    isSameRecord(write, sent) &&
    Object.keys({ ...write.base, ...write.reapply }).some(isChangedByUser);
  if (!Object.values(accepted).some(isRevised)) return accepted;
  return Object.fromEntries(
    Object.entries(accepted).map(([key, one]) => {
      if (!isRevised(one)) return [key, one];
      const { base = {}, reapply = {} } = one.write;
      const names = Object.keys({ ...base, ...reapply });
      const left = pick(names, (name) => (isChangedByUser(name) ? base : reapply)[name]);
      return [key, { ...one, write: { ...one.write, reapply: left } }];
    }),
  );
}

function pick(names: readonly string[], valueOf: (name: string) => Parameters[string] | undefined) {
  const all = names.map((name) => [name, valueOf(name)] as const);
  return Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Parameters;
}
