/**
 * A day as the user fills it in: a line for each time type, with the reported time and what the user has
 * typed over it. Nothing is stored here.
 */
import type { Session } from '../core/session/session.ts';
import type { TimeType } from '../core/session/session-decode.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { fromFloatHours, toFloatHours } from '../core/text/hours.ts';
import type { Fault } from '../kit/controls/fault.ts';
import type { TimeCardDay, TimeEntry } from './time-card.ts';

type Types = Pick<Session, 'defaultTimeTypes' | 'otherTimeTypes'>;

export interface Entered {
  /** NaN if the input is no number; null in stored drafts. */
  readonly minutes: number;
  readonly note: string;
}

/** What the user has changed or added, by the keys of the lines. The rest of a line stays as it is reported. */
export type Typed = Readonly<Record<string, Partial<Entered>>>;

export interface Line extends Entered {
  /** The id of its time type, with a number for each further entry of that type. */
  readonly key: string;
  readonly type: Omit<TimeType, 'isActive'>;
  /** The stored entry; undefined for a new one. */
  readonly reported: TimeEntry | undefined;
  readonly isUnsaved: boolean;
}

/** In minutes. */
export const A_DAY = 24 * 60;
/** In characters. */
export const LONGEST_NOTE = 4000;

export const commentFor = (type: string) => `Comment for ${type}`;
/** The ids of a line's fields on the page. */
export const hoursField = ({ key }: Line) => `tv${key}`;
export const commentField = ({ key }: Line) => `tc${key}`;

/**
 * First the types that every day has, then those that were reported or added. A type that is no longer in use
 * has a line only if it was reported.
 */
export function linesOf(day: TimeCardDay | undefined, types: Types, typed: Typed): readonly Line[] {
  const { defaultTimeTypes, otherTimeTypes } = types;
  const entries = keyed(day?.list ?? []);

  function line(type: Line['type'], key = type.id, isAdded = false): Line {
    const reported = entries.get(key);
    const saved = { minutes: fromFloatHours(reported?.hours ?? 0), note: reported?.note ?? '' };
    const current = { ...saved, ...typed[key] };
    const isChanged =
      current.minutes !== saved.minutes || current.note.trim() !== saved.note.trim();
    return { ...current, key, type, reported, isUnsaved: isChanged || isAdded };
  }

  const usual = defaultTimeTypes.filter(({ id, isActive }) => isActive || entries.has(id));
  const others = [...entries].filter(([key]) => !usual.some(({ id }) => id === key));
  const added = otherTimeTypes.filter(({ id }) => typed[id] && !entries.has(id));
  return [
    ...usual.map((type) => line(type)),
    ...others.map(([key, { id, code, name }]) => {
      const known = otherTimeTypes.find((type) => type.id === id);
      return line(known ?? { id, code, name, requireComment: false }, key);
    }),
    ...added.map((type) => line(type, type.id, true)),
  ];
}

/** The entries by the keys of their lines. */
function keyed(entries: readonly TimeEntry[]): ReadonlyMap<string, TimeEntry> {
  const all = new Map<string, TimeEntry>();
  for (const entry of entries) {
    let key = entry.id;
    for (let count = 2; all.has(key); count += 1) key = `${entry.id}_${count}`;
    all.set(key, entry);
  }
  return all;
}

/** Other time that can still be added to the day. */
export function addable(lines: readonly Line[], { otherTimeTypes }: Types): readonly TimeType[] {
  return otherTimeTypes.filter(
    ({ id, isActive }) => isActive && !lines.some(({ type }) => type.id === id),
  );
}

export function totalOf(lines: readonly Entered[]): number {
  return lines.reduce((total, { minutes }) => total + (minutes || 0), 0);
}

/** What the user has to correct before the day can be saved. */
export function faultIn(lines: readonly Line[]): Fault | undefined {
  const unreadable = lines.find(({ minutes }) => !Number.isFinite(minutes));
  if (unreadable) {
    const text = `${STRINGS.ENTER_VALID_HOURS} for ${unreadable.type.name}`;
    return { text, field: hoursField(unreadable) };
  }
  const uncommented = lines.find(
    ({ type, minutes, note }) => type.requireComment && minutes > 0 && !note.trim(),
  );
  if (uncommented) {
    return {
      text: `${commentFor(uncommented.type.name)} is required`,
      field: commentField(uncommented),
    };
  }
  return totalOf(lines) > A_DAY ? { text: STRINGS.CANT_REPORT_MORE_24 } : undefined;
}

/** The day as it is saved, not yet submitted. */
export function toDay(date: string, lines: readonly Line[]): TimeCardDay {
  return {
    date,
    list: lines.map(({ type: { id, code, name }, reported, minutes, note }) => ({
      ...(reported ?? { id, code, name }),
      hours: toFloatHours(minutes),
      note: note.trim(),
      is_submitted: false,
      status: '',
      reason: '',
    })),
  };
}

export function submitted(day: TimeCardDay): TimeCardDay {
  const list = day.list.map((entry) => ({ ...entry, is_submitted: true, status: '', reason: '' }));
  return { ...day, list };
}
