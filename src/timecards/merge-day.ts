/**
 * A day as the server is told of it: with all its entries, of which another phone may have changed some,
 * put in others, or taken some out. Entries of one type have no names: they go by their order.
 */
import type { Parameters } from '../core/requests/builders.ts';
import { decimal, text } from '../core/text/decode.ts';
import { fromFloatHours } from '../core/text/hours.ts';
import type { TimeEntry } from './time-card.ts';

type Told = Pick<TimeEntry, 'hours' | 'note'>;
type ByType = ReadonlyMap<string, readonly Told[]>;

/** What a line says that nobody has filled in. */
const BLANK: Told = { hours: 0, note: '' };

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

/** The day as the server has it `now`, with what the user has changed. */
export function mergeDay(server: Parameters, base: Parameters, own: Parameters): Parameters {
  const [there, known, mine] = [server, base, own].map(entriesIn) as [ByType, ByType, ByType];
  const ids = [...new Set([...mine.keys(), ...there.keys()])];
  const merged = ids.map((id) => {
    const [one, other, third] = [there, known, mine].map((byType) => byType.get(id) ?? []);
    return [id, mergeEntries(one!, other!, third!)] as const;
  });
  const others = Object.entries(own).filter(([name]) => !NAME.test(name));
  return {
    ...(Object.fromEntries(others) as Parameters),
    ...toParameters(new Map(merged.filter(([, entries]) => entries.length > 0))),
  };
}

/** To the minute: that is how hours are filled in. */
const isSameTime = (one: Told, other: Told) =>
  fromFloatHours(one.hours) === fromFloatHours(other.hours);
const isSame = (one: Told, other: Told) => isSameTime(one, other) && one.note === other.note;

function mergeEntries(
  now: readonly Told[],
  before: readonly Told[],
  told: readonly Told[],
): readonly Told[] {
  const left = [...now.keys()];
  const take = (isIt: (index: number) => boolean) => {
    const index = left.findIndex(isIt);
    return index < 0 ? undefined : left.splice(index, 1)[0];
  };
  const found = before.map((one, index) =>
    take((other) => (now.length === before.length ? other === index : isSame(now[other]!, one))),
  );
  const merged = [...now];
  for (const [index, mine] of told.entries()) {
    const then = before[index] ?? BLANK;
    const its = found[index] ?? left.shift();
    const there = its === undefined ? then : now[its]!;
    const one = {
      hours: (isSameTime(mine, then) ? there : mine).hours,
      note: (mine.note === then.note ? there : mine).note,
    };
    if (its !== undefined) merged[its] = one;
    // What was taken out elsewhere comes back only with what is new in it.
    else if (index >= before.length || !isSame(mine, then)) merged.push(one);
  }
  return merged;
}
