/**
 * Each change names the parts of its record that it writes: `hold`, `answer q_12`, `person 33`. If two
 * changes touch the same part, the newer one overwrites the older. What is only added, such as a comment,
 * overwrites nothing: its part is `addition('comment')`.
 */
import type { Part, PartKind } from './parts.ts';
import { createdPlaceholder, type QueuedWrite } from './write.ts';

const ADDITION = 'another ';
export const addition = (kind: PartKind) => `${ADDITION}${kind}` as const;

/** The part that every closing of a record touches. */
export const CLOSE = 'closing' as const;

export const touchedParts = ({ touches }: QueuedWrite): readonly Part[] => [touches].flat();

export const closesRecord = (write: QueuedWrite | undefined) =>
  write !== undefined && touchedParts(write).includes(CLOSE);

/** The part that holds who the record is assigned to. */
export const ASSIGNMENT = 'assignment' as const;

/** Whether it deletes the whole record; the removal of a person touches nothing else. */
export const deletesRecord = (write: QueuedWrite) =>
  write.deletes !== undefined && touchedParts(write).includes('details');

/** Whether the record moves into the user's lists, or out of them. */
export const movesRecord = (write: QueuedWrite | undefined) =>
  write !== undefined && (closesRecord(write) || touchedParts(write).includes(ASSIGNMENT));

/** Whether the server makes a task of it, which reaches this device with a list. */
export const makesTask = (write: QueuedWrite | undefined) =>
  write !== undefined && touchedParts(write).includes(addition('task'));

const isAddition = (part: string) => part.startsWith(ADDITION);

/** Additions that cost money, make work or reach people each time they arrive. */
const COUNTED: readonly string[] = (
  ['labor', 'material', 'coding', 'message', 'task'] as const
).map(addition);

/**
 * Whether it does harm to send it again after its author has entered the same anew: what is counted would
 * count twice, and a new record or person would be there twice.
 */
export const countsTwice = (write: QueuedWrite | undefined) =>
  write !== undefined &&
  (createdPlaceholder(write) !== undefined ||
    touchedParts(write).some((part) => COUNTED.includes(part)));

/** `answer` for `answer q_12`, `comment` for `addition('comment')`. */
const kindOf = (part: string) => part.replace(ADDITION, '').split(' ', 1)[0]!;

/** Whether a change touches a part of this kind, such as `person`. */
export const touchesKind = (kind: PartKind, write: QueuedWrite) =>
  touchedParts(write).some((part) => kindOf(part) === kind);

/** Whether it can't overwrite anything, however late it arrives. */
export function onlyAdds(write: QueuedWrite | undefined): boolean {
  const parts = write ? touchedParts(write) : [];
  return parts.length > 0 && parts.every(isAddition);
}

/** Calls about a new record know it by its placeholder id, later ones by its number. */
export function isSameRecord(one: QueuedWrite, other: QueuedWrite): boolean {
  const names = [one.recordKey, one.previousRecordKey].filter((name) => name !== undefined);
  return names.some((name) => name === other.recordKey || name === other.previousRecordKey);
}

/** The parts of the older change that the newer one overwrites. */
export function overwrittenParts(newer: QueuedWrite, older: QueuedWrite): readonly string[] {
  if (!isSameRecord(newer, older)) return [];
  const parts = new Set(touchedParts(newer));
  return touchedParts(older).filter((part) => !isAddition(part) && parts.has(part));
}

/** The parts that only matter while a record is open: a closing outdates them. */
const DECISIONS: readonly string[] = [
  'acknowledgement',
  'arrival',
  ASSIGNMENT,
  'hold',
  'flag',
  'critical',
  'expected end',
  CLOSE,
] satisfies readonly Part[];

/**
 * The parts of a refused change that a newer, accepted one makes pointless: those that it overwrites and, if it
 * closes the record, all parts of an earlier decision.
 */
export function outdatedParts(newer: QueuedWrite, older: QueuedWrite): readonly string[] {
  const parts = touchedParts(older);
  const isOutdated =
    closesRecord(newer) &&
    isSameRecord(newer, older) &&
    parts.some((part) => DECISIONS.includes(part));
  return isOutdated ? parts.filter((part) => !isAddition(part)) : overwrittenParts(newer, older);
}

/** The change without the parts that newer ones overwrite, or that are `known` to be overwritten. */
export function withoutOverwritten(
  older: QueuedWrite,
  newer: readonly QueuedWrite[],
  known: readonly string[] = [],
): QueuedWrite {
  const parts = new Set([...known, ...newer.flatMap((write) => overwrittenParts(write, older))]);
  return { ...older, touches: touchedParts(older).filter((part) => !parts.has(part)) };
}

/** Whether the other call must reach the server first, and this one is refused if the other is. */
export function dependsOn(call: QueuedWrite, other: QueuedWrite | undefined): boolean {
  const { dependsOn: needed } = call;
  if (!needed || !other) return false;
  if (!isSameRecord(call, other) && !needed.includes(other.recordKey ?? '')) return false;
  // A closing also sends the last answers again; those have calls of their own.
  const kinds = closesRecord(other) ? [CLOSE] : touchedParts(other).map(kindOf);
  return kinds.some((kind) => needed.includes(kind));
}
