/** Saving what was typed in one call: whoever left out a step of it would lose text, or send it twice. */
import type { StoreOps } from '../../core/store/store.ts';
import { formInWords } from '../../kit/controls/in-words.ts';
import { showFault, type Fault } from '../../kit/controls/fault.ts';
import type { Draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import type { Awaitable } from '../new-entry.ts';
import type { Editable, Write } from '../save.ts';

type Writes<T extends Editable> = Write<T> | readonly Write<T>[];

/** Writes, and what is to be kept with them. */
export interface WritesWithOps<T extends Editable> {
  readonly writes: Writes<T>;
  readonly alongside: StoreOps;
}

/**
 * `form` is the id of what holds the fields: what stands there goes along, for the user alone. `take` makes
 * writes of what is typed at that moment. With a fault the user is told, with undefined they have been. What
 * they type meanwhile stays. True once it is saved, and `done` was said.
 */
export type SaveTyped<T extends Editable> = <D extends object>(
  form: string,
  typed: Draft<D>,
  take: (taken: D) => Awaitable<Writes<T> | WritesWithOps<T> | Fault | undefined>,
  done: string,
) => Promise<boolean>;

export function createSaveTyped<T extends Editable>(
  save: (writes: Writes<T>, alongside: StoreOps) => Promise<void>,
  redraw: () => void,
): SaveTyped<T> {
  return async (form, typed, take, done) => {
    const taken = typed.value;
    const formValues = formInWords(form);
    const made = await take(taken);
    if (!made) return false;
    if ('text' in made) {
      await showFault(made);
      return false;
    }
    const { writes, alongside } = 'alongside' in made ? made : { writes: made, alongside: [] };
    const told = [writes].flat().map((write) => ({ formValues, ...write }));
    const isSaved = await typed.save(taken, (removal) => save(told, [...alongside, removal]));
    redraw();
    if (isSaved) say(done);
    return isSaved;
  };
}
