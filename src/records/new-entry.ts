/**
 * The form of something new, such as a record or a message. Its draft stays on the device until it is saved
 * or discarded; Back asks before discarding it.
 *
 *     const message = await newEntry({ draftKey: 'newMessage', untouched: UNTOUCHED, content }, signal);
 *     await message.save(() => faultIn(message.typed.value) ?? send);
 */
import { agreesToLose } from '../kit/dialogs.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { showFault, type Fault } from '../kit/controls/fault.ts';
import { holdBack } from '../kit/leaving.ts';
import { newDraft, type DraftOptions } from '../kit/new-draft.ts';

export type Awaitable<V> = V | Promise<V>;
type OnDiscard<E> = (entered: E) => Promise<unknown>;

export type NewEntry<E extends object> = Awaited<ReturnType<typeof newEntry<E>>>;

export async function newEntry<E extends object>(entering: DraftOptions<E>, signal: AbortSignal) {
  const { draftKey, content, isObsolete } = entering;
  const typed = await newDraft(entering, signal);
  const discardListeners: OnDiscard<E>[] = [];
  let step: 'entering' | 'checking' | 'storing' = 'entering';

  /** `check` returns a function that saves, a fault to show, or undefined if the user was told already. */
  async function save(
    check: () => Awaitable<(() => Promise<unknown>) | Fault | undefined>,
  ): Promise<void> {
    step = 'checking';
    // What is typed from now on would be lost. `showFault` unlocks the fields.
    content.inert = true;
    try {
      const checked = await check();
      if (typeof checked === 'function') {
        step = 'storing';
        await checked();
      } else if (checked) await showFault(checked);
    } finally {
      content.inert = false;
      step = 'entering';
    }
  }

  /** Asks whether to discard what was entered; false if the user stays. */
  async function mayLeave(): Promise<boolean> {
    if (step === 'storing') return false;
    // The check may wait for the server. It goes on, and what was entered is saved all the same.
    if (step === 'checking' || !typed.isUnsaved) return true;
    const entered = typed.value;
    const mayDiscard =
      (await isObsolete?.(entered)) ||
      (await agreesToLose(STRINGS.PREV_DATA_LOST, STRINGS.CANCEL_YES_BUTTONS));
    if (!mayDiscard) return false;
    await typed.discard();
    for (const listener of discardListeners) await listener(entered);
    return true;
  }
  // While another page covers this one, such as the camera, Back closes only that.
  holdBack(() => !content.isConnected || mayLeave(), signal);

  return {
    draftKey,
    typed,
    save,
    /** For removing what is stored beside the draft, such as its photos. */
    onDiscard: (listener: OnDiscard<E>) => void discardListeners.push(listener),
  };
}
