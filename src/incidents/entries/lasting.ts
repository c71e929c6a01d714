/**
 * A person, an auto or an item that was added here gets its number from the server, which may not say whose
 * it is. It keeps its placeholder beside that: whatever is typed about it, or done with it, finds it again.
 */
import { readsAlike } from '../../core/text/markup.ts';
import { isPlaceholder, placeholderIn } from '../../records/reference.ts';
import type { Entry } from '../incident.ts';
import type { EntryKind } from './kinds.ts';

/** Names one before and after it has its number; `idName` is the server's name for that. */
export const lastingId = (idName: string, entry: Entry): string =>
  placeholderIn(entry) || entry[idName] || '';

/** Names what is typed about one of a list; without an id, about one that is new. */
export const draftOf = ({ list }: { readonly list: string }, draftKey: string, id = '') =>
  `${draftKey}_${list}_${id}`;

/**
 * One that was on screen without a number, for when it isn't found again: the server still knows it by its
 * placeholder. Undefined for all others, which somebody has deleted then.
 */
export const unnumbered = (idName: string, shown: Entry | undefined): Entry | undefined =>
  isPlaceholder(shown?.[idName] ?? '') ? shown : undefined;

/**
 * The entries as the server has them, with the placeholders of those that were added here. Where it doesn't
 * say whose they are, the name decides; if several fit, none is taken.
 */
export function withPlaceholders(
  { idName, nameOf }: Pick<EntryKind, 'idName' | 'nameOf'>,
  fresh: readonly Entry[] | undefined,
  before: readonly Entry[] = [],
): readonly Entry[] | undefined {
  const known = new Map(before.map((one) => [one[idName], one]));
  const mapped = new Set(fresh?.map(placeholderIn));
  const waiting = before.filter((one) => unnumbered(idName, one) && !mapped.has(one[idName]!));
  const numbered = fresh?.filter((one) => !placeholderIn(one) && !known.has(one[idName])) ?? [];

  function addedHere(entry: Entry): Entry | undefined {
    const isCalledSo = (one: Entry) => readsAlike(nameOf(one), nameOf(entry));
    const [one, ...others] = waiting.filter(isCalledSo);
    return others.length === 0 && numbered.filter(isCalledSo).length === 1 ? one : undefined;
  }

  return fresh?.map((entry) => {
    const one = known.get(entry[idName]) ?? addedHere(entry);
    const id = placeholderIn(entry) || (one ? lastingId(idName, one) : '');
    return isPlaceholder(id) ? { ...entry, externalMapping: id } : entry;
  });
}
