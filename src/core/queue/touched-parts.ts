/**
 * What a change tells of its record, part by part: `hold`, `answer q_12`, `person 33`. Of two that tell the
 * same part the newer one holds. What a change only adds, such as a comment, is `addition` of its kind.
 */
import type { Parameters } from '../requests/builders.ts';
import type { QueuedWrite } from './write.ts';

const ANOTHER = 'another ';
export const addition = (kind: string) => ANOTHER + kind;

/** That a record is over: of all that an end tells, this counts. */
export const CLOSE = 'end';

export const touchedParts = ({ tells }: QueuedWrite): readonly string[] => [tells].flat();

export const closesRecord = (write: QueuedWrite | undefined) =>
  write !== undefined && touchedParts(write).includes(CLOSE);

/** Who has a record now. */
export const ASSIGNMENT = 'assignment';

/** Whether a record enters the user's lists with it, or leaves them. */
export const movesRecord = (write: QueuedWrite | undefined) =>
  write !== undefined && (closesRecord(write) || touchedParts(write).includes(ASSIGNMENT));

const isAnother = (part: string) => part.startsWith(ANOTHER);

/** `answer` for `answer q_12`, `comment` for another comment. */
const kindOf = (part: string) => part.replace(ANOTHER, '').split(' ', 1)[0]!;

/** Whether it tells such parts: `person`. */
export const touchesKind = (kind: string, write: QueuedWrite) =>
  touchedParts(write).some((part) => kindOf(part) === kind);

/** Whether it takes nothing back, however late it arrives. */
export function onlyAdds(write: QueuedWrite | undefined): boolean {
  const parts = write ? touchedParts(write) : [];
  return parts.length > 0 && parts.every(isAnother);
}

/** A record goes by its number once it has one; what was done with it before is about the same. */
export function isSameRecord(one: QueuedWrite, other: QueuedWrite): boolean {
  const names = [one.about, one.wasAbout].filter((name) => name !== undefined);
  return names.some((name) => name === other.about || name === other.wasAbout);
}

/** What the newer one tells anew of the older one. */
export function overwrittenParts(newer: QueuedWrite, older: QueuedWrite): readonly string[] {
  if (!isSameRecord(newer, older)) return [];
  const parts = new Set(touchedParts(newer));
  return touchedParts(older).filter((part) => !isAnother(part) && parts.has(part));
}

/** The same change without what is `known` of it, or told anew by these newer ones. */
export function withoutOverwritten(
  older: QueuedWrite,
  newer: readonly QueuedWrite[],
  known: readonly string[] = [],
): QueuedWrite {
  const parts = new Set([...known, ...newer.flatMap((write) => overwrittenParts(write, older))]);
  return { ...older, tells: touchedParts(older).filter((part) => !parts.has(part)) };
}

/** What would be `known` of a record had this change never been made. */
export function baseWithout(known: Parameters, change: QueuedWrite): Parameters {
  const { parameters, before = {} } = change;
  const isOfIt = (name: string) => String(known[name]) === String(parameters[name]);
  const all = Object.keys({ ...known, ...before }).map(
    (name) => [name, (isOfIt(name) ? before : known)[name]] as const,
  );
  return Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Parameters;
}

/** Whether one must not arrive without the other: an end was checked for what that brings, or it follows an end. */
export function dependsOn(one: QueuedWrite, other: QueuedWrite | undefined): boolean {
  const { countsOn: counted } = one;
  if (!counted || !other) return false;
  if (!isSameRecord(one, other) && !counted.includes(other.about ?? '')) return false;
  // What an end brings besides was saved before it.
  const kinds = closesRecord(other) ? [CLOSE] : touchedParts(other).map(kindOf);
  return kinds.some((kind) => counted.includes(kind));
}
