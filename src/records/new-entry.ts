/**
 * Something new that the user enters, such as a record or a message. It stays on the device until it is
 * saved or given up; Back asks before that.
 *
 *     const message = await newEntry({ draftKey: 'newMessage', untouched: UNTOUCHED, content }, signal);
 *     await message.save(() => faultIn(message.typed.value) ?? send);
 */
import { agreesToLose } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { showFault, type Fault } from '../kit/controls/fault.ts';
import { holdBack } from '../kit/leaving.ts';
import { newDraft, type Beginning } from '../kit/new-draft.ts';

export type Awaitable<V> = V | Promise<V>;
type OnDiscard<E> = (entered: E) => Promise<unknown>;

export type NewEntry<E extends object> = Awaited<ReturnType<typeof newEntry<E>>>;

export async function newEntry<E extends object>(entering: Beginning<E>, signal: AbortSignal) {
  const { draftKey, content, isOver } = entering;
  const typed = await newDraft(entering, signal);
  const discardListeners: OnDiscard<E>[] = [];
  let isSaving = false;

  /** `check` answers what saves it. With a fault the user is told, with undefined they have been. */
  async function save(
    check: () => Awaitable<(() => Promise<unknown>) | Fault | undefined>,
  ): Promise<void> {
    isSaving = true;
    try {
      const checked = await check();
      if (typeof checked !== 'function') return await (checked && showFault(checked));
      // What is typed from now on would be lost.
      content.inert = true;
      await checked();
    } finally {
      content.inert = false;
      isSaving = false;
    }
  }

  /** Asks first when something was entered; false when the user stays. */
  async function mayLeave(): Promise<boolean> {
    // It is too late for that.
    if (isSaving) return false;
    if (!typed.isUnsaved) return true;
    const entered = typed.value;
    const mayDiscard =
      (await isOver?.(entered)) ||
      (await agreesToLose(STRINGS.PREV_DATA_LOST, STRINGS.CANCEL_YES_BUTTONS));
    if (!mayDiscard) return false;
    await typed.discard();
    for (const listener of discardListeners) await listener(entered);
    return true;
  }
  // Pages that lie above this one, such as the camera's, go back by themselves.
  holdBack(() => !content.isConnected || mayLeave(), signal);

  return {
    draftKey,
    typed,
    save,
    /** For what is kept beside the draft, such as its photos. */
    onDiscard: (listener: OnDiscard<E>) => void discardListeners.push(listener),
  };
}
