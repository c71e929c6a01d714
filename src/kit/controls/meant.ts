/**
 * On a keyboard, the arrow keys choose all that stands between the old choice and the one that is meant. So a choice
 * that opens a page waits for Enter or Space, or until the user leaves the field.
 *
 *     if (await isMeant()) await transition('pageWOCreate', seed);
 */
import { beginWait } from '../turns.ts';

const CONFIRMING = ['Enter', ' '];

/** Where a key was pressed that may have passed a choice; null after a tap. */
let passedIn: Node | null = null;
addEventListener('pointerdown', () => (passedIn = null), { capture: true });
addEventListener(
  'keydown',
  ({ key, target }) => (passedIn = CONFIRMING.includes(key) ? null : (target as Node)),
  { capture: true },
);

/** To be called when something is chosen. False if the user goes on to another choice, or to another page. */
export async function isMeant(): Promise<boolean> {
  const field = document.activeElement?.closest<HTMLElement>('select, .choices');
  if (!field?.contains(passedIn)) return true;
  const wait = beginWait();
  const { signal } = wait;
  const meant = new Promise<boolean>((resolve) => {
    signal.addEventListener('abort', () => resolve(false));
    field.addEventListener('change', () => resolve(false), { signal });
    const leave = ({ relatedTarget }: FocusEvent) => {
      if (!field.contains(relatedTarget as Node | null)) resolve(true);
    };
    field.addEventListener('focusout', leave, { signal });
    const press = (event: KeyboardEvent) => {
      if (!CONFIRMING.includes(event.key)) return;
      // It would open the list.
      event.preventDefault();
      resolve(true);
    };
    field.addEventListener('keydown', press, { signal });
  });
  return meant.finally(() => wait.abort());
}
