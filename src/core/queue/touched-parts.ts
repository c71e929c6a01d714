/**
 * What a change tells of its record, part by part: `hold`, `answer q_12`, `person 33`. Of two that tell the
 * same part the newer one holds. What a change only adds, such as a comment, is `addition` of its kind.
 */
import type { Parameters } from '../requests/builders.ts';
import type { QueuedWrite } from './write.ts';

const ADDITION = 'another ';
export const addition = (kind: string) => ADDITION + kind;

/** That a record is over: of all that an end tells, this counts. */
export const CLOSE = 'end';

export const touchedParts = ({ touches }: QueuedWrite): readonly string[] => [touches].flat();

export const closesRecord = (write: QueuedWrite | undefined) =>
  write !== undefined && touchedParts(write).includes(CLOSE);

/** Who has a record now. */
export const ASSIGNMENT = 'assignment';

/** Whether a record enters the user's lists with it, or leaves them. */
export const movesRecord = (write: QueuedWrite | undefined) =>
  write !== undefined && (closesRecord(write) || touchedParts(write).includes(ASSIGNMENT));

const isAddition = (part: string) => part.startsWith(ADDITION);

/** Each time that one arrives, it costs money or reaches people. */
const COUNTED = ['labor', 'material', 'coding', 'message'].map(addition);

/** Whether it would count twice, should its author have entered it anew. */
export const countsTwice = (write: QueuedWrite | undefined) =>
  write !== undefined && touchedParts(write).some((part) => COUNTED.includes(part));

/** `answer` for `answer q_12`, `comment` for another comment. */
const kindOf = (part: string) => part.replace(ADDITION, '').split(' ', 1)[0]!;

/** Whether it tells such parts: `person`. */
export const touchesKind = (kind: string, write: QueuedWrite) =>
  touchedParts(write).some((part) => kindOf(part) === kind);

/** Whether it takes nothing back, however late it arrives. */
export function onlyAdds(write: QueuedWrite | undefined): boolean {
  const parts = write ? touchedParts(write) : [];
  return parts.length > 0 && parts.every(isAddition);
}

/** A record goes by its number once it has one; what was done with it before is about the same. */
export function isSameRecord(one: QueuedWrite, other: QueuedWrite): boolean {
  const names = [one.recordKey, one.previousRecordKey].filter((name) => name !== undefined);
  return names.some((name) => name === other.recordKey || name === other.previousRecordKey);
}

/** What the newer one tells anew of the older one. */
export function overwrittenParts(newer: QueuedWrite, older: QueuedWrite): readonly string[] {
  if (!isSameRecord(newer, older)) return [];
  const parts = new Set(touchedParts(newer));
  return touchedParts(older).filter((part) => !isAddition(part) && parts.has(part));
}

/** The same change without what is `known` of it, or told anew by these newer ones. */
export function withoutOverwritten(
  older: QueuedWrite,
  newer: readonly QueuedWrite[],
  known: readonly string[] = [],
): QueuedWrite {
  const parts = new Set([...known, ...newer.flatMap((write) => overwrittenParts(write, older))]);
  return { ...older, touches: touchedParts(older).filter((part) => !parts.has(part)) };
}

/** The `base` of a later change, had this one never been made. */
export function baseWithout(base: Parameters, change: QueuedWrite): Parameters {
  const { parameters, base: older = {} } = change;
  const isFromChange = (name: string) => String(base[name]) === String(parameters[name]);
  const all = Object.keys({ ...base, ...older }).map(
    (name) => [name, (isFromChange(name) ? older : base)[name]] as const,
  );
  return Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Parameters;
}

/**
 * Whether a call must not arrive without the other one: it closes the record that the other one completes, or it
 * follows the closing.
 */
export function dependsOn(call: QueuedWrite, other: QueuedWrite | undefined): boolean {
  const { dependsOn: needed } = call;
  if (!needed || !other) return false;
  if (!isSameRecord(call, other) && !needed.includes(other.recordKey ?? '')) return false;
  // What is saved along with a closing was saved before it.
  const kinds = closesRecord(other) ? [CLOSE] : touchedParts(other).map(kindOf);
  return kinds.some((kind) => needed.includes(kind));
}
