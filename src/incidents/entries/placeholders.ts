/**
 * Keeps the placeholders of persons, autos and items that were added on this device. The server gives them
 * ids, but may not say which id belongs to which placeholder. Drafts and pending calls refer to the
 * placeholder.
 */
import { readsAlike } from '../../core/text/markup.ts';
import { isPlaceholder, placeholderIn } from '../../records/reference.ts';
import type { Entry } from '../incident.ts';
import type { EntryKind } from './kinds.ts';

/**
 * The id of an entry that stays the same when the server assigns one. `idName` is the server's name for the
 * id.
 */
export const lastingId = (idName: string, entry: Entry): string =>
  placeholderIn(entry) || entry[idName] || '';

/** The key of the draft for an entry; without an id, for a new one. */
export const draftOf = ({ list }: { readonly list: string }, draftKey: string, id = '') =>
  `${draftKey}_${list}_${id}`;

/**
 * The entry that was on screen, if it had no id from the server. It is used if the entry isn't found any
 * more, since the server knows its placeholder. Undefined for others: they were deleted.
 */
export const ifPending = (idName: string, shown: Entry | undefined): Entry | undefined =>
  isPlaceholder(shown?.[idName] ?? '') ? shown : undefined;

/**
 * The server's entries, with the placeholders of those that were added here. If the server doesn't say which
 * those are, they are found by name, unless several have the same.
 */
export function withPlaceholders(
  { idName, nameOf }: Pick<EntryKind, 'idName' | 'nameOf'>,
  fresh: readonly Entry[] | undefined,
  before: readonly Entry[] = [],
): readonly Entry[] | undefined {
  const known = new Map(before.map((one) => [one[idName], one]));
  const mapped = new Set(fresh?.map(placeholderIn));
  const pending = before.filter((one) => ifPending(idName, one) && !mapped.has(one[idName]!));
  const unmatched = fresh?.filter((one) => !placeholderIn(one) && !known.has(one[idName])) ?? [];

  function addedHere(entry: Entry): Entry | undefined {
    const hasSameName = (one: Entry) => readsAlike(nameOf(one), nameOf(entry));
    const [one, ...others] = pending.filter(hasSameName);
    return others.length === 0 && unmatched.filter(hasSameName).length === 1 ? one : undefined;
  }

  return fresh?.map((entry) => {
    const one = known.get(entry[idName]) ?? addedHere(entry);
    const id = placeholderIn(entry) || (one ? lastingId(idName, one) : '');
    return isPlaceholder(id) ? { ...entry, externalMapping: id } : entry;
  });
}
