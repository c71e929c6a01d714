/**
 * A person, an auto or an item that was added here gets its number from the server, which doesn't say whose
 * it is. It keeps its placeholder beside that: whatever is typed about it, or done with it, finds it again.
 */
import { isPlaceholder, mappingIn } from '../../records/reference.ts';
import type { Entry } from '../incident.ts';

/** Names one before and after it has its number; `idName` is the server's name for that. */
export const lastingId = (idName: string, entry: Entry): string =>
  mappingIn(entry) || entry[idName] || '';

/** Names what is typed about one of a list; without an id, about one that is new. */
export const draftOf = ({ list }: { readonly list: string }, draftKey: string, id = '') =>
  `${draftKey}_${list}_${id}`;

/** The entries as the server has them, with the placeholders of those that were added here. */
export function withPlaceholders(
  idName: string,
  fresh: readonly Entry[] | undefined,
  before: readonly Entry[] = [],
): readonly Entry[] | undefined {
  const waiting = before.filter((one) => isPlaceholder(one[idName] ?? ''));

  /** Until it has its number, one is known by all that was entered; two may be alike. */
  function numbered(entry: Entry): Entry | undefined {
    const index = waiting.findIndex((one) =>
      Object.keys(one).every((name) => name === idName || one[name] === (entry[name] ?? '')),
    );
    return index < 0 ? undefined : waiting.splice(index, 1)[0];
  }

  return fresh?.map((entry) => {
    const known = before.find((one) => one[idName] === entry[idName]) ?? numbered(entry);
    const id = known ? lastingId(idName, known) : '';
    return isPlaceholder(id) ? { ...entry, externalMapping: id } : entry;
  });
}
