/**
 * Saves what was typed in a form: checks it, stores its writes, removes the draft and tells the user. All
 * in one function, since a caller who forgot a part would lose text or send it twice.
 */
import type { StoreOps } from '../../core/store/store.ts';
import { readFormValues } from '../../kit/controls/form-values.ts';
import { showFault, type Fault } from '../../kit/controls/fault.ts';
import type { Draft } from '../../kit/drafts.ts';
import { say } from '../../kit/news.ts';
import type { Awaitable } from '../new-entry.ts';
import type { Editable, Write } from '../save.ts';

type Writes<T extends Editable> = Write<T> | readonly Write<T>[];

/** Writes, and store operations of the same transaction. */
export interface WritesWithOps<T extends Editable> {
  readonly writes: Writes<T>;
  readonly alongside: StoreOps;
}

/**
 * `form` is the id of the element with the fields. Its labels and values are stored with the writes, so that
 * the user can read them if the server refuses a write. `toWrites` gets what is typed at that moment, and
 * returns writes, a fault to show, or undefined if the user was told already. What they type meanwhile
 * stays in the draft. True once it is saved; then `done` is shown.
 */
export type SaveTyped<T extends Editable> = <D extends object>(
  form: string,
  typed: Draft<D>,
  toWrites: (entered: D) => Awaitable<Writes<T> | WritesWithOps<T> | Fault | undefined>,
  done: string,
) => Promise<boolean>;

export function createSaveTyped<T extends Editable>(
  save: (writes: Writes<T>, alongside: StoreOps) => Promise<void>,
  redraw: () => void,
): SaveTyped<T> {
  return async (form, typed, toWrites, done) => {
    const entered = typed.value;
    const formValues = readFormValues(form);
    const result = await toWrites(entered);
    if (!result) return false;
    if ('text' in result) {
      await showFault(result);
      return false;
    }
    const { writes, alongside } =
      'alongside' in result ? result : { writes: result, alongside: [] };
    const withForm = [writes].flat().map((write) => ({ formValues, ...write }));
    const isSaved = await typed.save(entered, (removal) => save(withForm, [removal, ...alongside]));
    redraw();
    if (isSaved) say(done);
    return isSaved;
  };
}
