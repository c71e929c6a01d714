/**
 * Rebases a day of the time card. A call sends all entries of the day, while another phone may have changed,
 * added or deleted some. Entries of one type have no ids, so they are matched by their order.
 */
import type { Parameters } from '../core/requests/builders.ts';
import { decimal, text } from '../core/text/decode.ts';
import { fromFloatHours } from '../core/text/hours.ts';
import type { TimeEntry } from './time-card.ts';

type Entry = Pick<TimeEntry, 'hours' | 'note'>;
type ByType = ReadonlyMap<string, readonly Entry[]>;

/** A line that nobody has filled in. */
const BLANK: Entry = { hours: 0, note: '' };

export const entryParameters = (list: readonly TimeEntry[]): Parameters =>
  toParameters(Map.groupBy(list, ({ id }) => id));

function toParameters(byType: ByType): Parameters {
  return Object.fromEntries(
    [...byType].flatMap(([id, entries]): [string, readonly (string | number)[]][] => [
      [`hours_${id}`, entries.map(({ hours }) => hours)],
      [`cmt_${id}`, entries.map(({ note }) => note.trim())],
    ]),
  );
}

const NAME = /^(hours|cmt)_/;

function entriesIn(parameters: Parameters): ByType {
  const ids = Object.keys(parameters).flatMap((name) => /^hours_(.+)/.exec(name)?.[1] ?? []);
  const all = (name: string) => [parameters[name] ?? []].flat();
  return new Map(
    ids.map((id) => {
      const notes = all(`cmt_${id}`);
      const entries = all(`hours_${id}`).map((hours, index) => ({
        hours: decimal(hours),
        note: text(notes[index]),
      }));
      return [id, entries];
    }),
  );
}

export const hasTime = (parameters: Parameters): boolean =>
  [...entriesIn(parameters).values()].flat().some(({ hours }) => hours > 0);

/** The server's entries, with the user's changes on top. */
export function mergeDay(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const [onServer, inBase, inOwn] = [server, base, own].map(entriesIn) as [ByType, ByType, ByType];
  const ids = [...new Set([...inOwn.keys(), ...onServer.keys()])];
  const merged = ids.map((id) => {
    const entries = (byType: ByType) => byType.get(id) ?? [];
    return [id, mergeEntries(entries(onServer), entries(inBase), entries(inOwn))] as const;
  });
  const others = Object.entries(own).filter(([name]) => !NAME.test(name));
  return {
    ...(Object.fromEntries(others) as Parameters),
    ...toParameters(new Map(merged.filter(([, entries]) => entries.length > 0))),
  };
}

/** Compares to the minute, since hours are entered that way. */
const isSameTime = (one: Entry, other: Entry) =>
  fromFloatHours(one.hours) === fromFloatHours(other.hours);
const isSame = (one: Entry, other: Entry) => isSameTime(one, other) && one.note === other.note;

function mergeEntries(
  server: readonly Entry[],
  base: readonly Entry[],
  own: readonly Entry[],
): readonly Entry[] {
  const unmatched = [...server.keys()];
  const take = (matches: (index: number) => boolean) => {
    const index = unmatched.findIndex(matches);
    return index < 0 ? undefined : unmatched.splice(index, 1)[0];
  };
  const found = base.map((one, index) =>
    take((other) =>
      server.length === base.length ? other === index : isSame(server[other]!, one),
    ),
  );
  const merged = [...server];
  for (const [index, mine] of own.entries()) {
    const before = base[index] ?? BLANK;
    const serverIndex = found[index] ?? unmatched.shift();
    const theirs = serverIndex === undefined ? before : server[serverIndex]!;
    const entry = {
      hours: (isSameTime(mine, before) ? theirs : mine).hours,
      note: (mine.note === before.note ? theirs : mine).note,
    };
    if (serverIndex !== undefined) merged[serverIndex] = entry;
    // An entry that another phone has deleted comes back only if the user has changed it.
    else if (index >= base.length || !isSame(mine, before)) merged.push(entry);
  }
  return merged;
}
