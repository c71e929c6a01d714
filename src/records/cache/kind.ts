/** What the cache has to know of a kind of record. */
import type { WriteSettings, Editable } from '../save.ts';
import type { Identified } from '../reference.ts';
import type { FoundRows } from './found-rows.ts';
import type { StoredList } from './stored-list.ts';

export interface Kind<T extends Editable, R extends Identified> extends WriteSettings<T> {
  readonly key: (id: string) => string;
  readonly decode: (value: unknown) => T;
  /** The files of a record. */
  readonly documentsOf: (record: T) => readonly unknown[];
  /** For records that are tasks: a closed one is removed from the user's tasks. */
  readonly isOpen?: (record: T) => boolean;
  readonly lists: readonly StoredList<T, R>[];
  /** The lists of a record where they depend on it: equipment has one for each building. */
  readonly listsOf?: (record: T) => readonly StoredList<T, R>[];
  /** The results of the user's lookups. */
  readonly found?: readonly FoundRows<T, R>[];
  /** Which of these records stay stored although no list names them any more; by default none. */
  readonly stillNeeded?: (ids: readonly string[]) => Promise<readonly string[]>;
  /** Adds to the server's copy what only the stored one has: the placeholders of what was created here. */
  readonly inherit?: (fresh: T, before: T) => T;
}
