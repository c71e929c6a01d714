/** Alerts and questions as dialogs of the page. They open one after the other, in the order of the calls. */
import type { Dialogs } from '../services.ts';
import './dialogs.css';
import { element } from './element.ts';

export function webDialogs(): Dialogs {
  let open: HTMLDialogElement | undefined;
  let last = Promise.resolve(0);
  /** Dialogs up to this number aren't opened any more. */
  let dismissedUpTo = 0;
  let count = 0;

  function ask(...question: Parameters<typeof build>): Promise<number> {
    const number = (count += 1);
    last = last.then(async () => {
      if (number <= dismissedUpTo) return 0;
      open = build(...question);
      const answer = await answerOf(open);
      open = undefined;
      return answer;
    });
    return last;
  }

  return {
    async alert(text, title, button) {
      await ask(text, title, [button]);
    },
    confirm: ask,
    async dismiss(all = false) {
      if (all) dismissedUpTo = count;
      open?.close();
      return open !== undefined;
    },
  };
}

/**
 * Opens the dialog. Resolves to the number of the pressed button, or to 0 if it was closed in another way.
 */
function answerOf(dialog: HTMLDialogElement): Promise<number> {
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      resolve(Number(dialog.returnValue));
    });
    document.body.append(dialog);
    dialog.showModal();
    // A long text can be scrolled with the keyboard, too.
    const words = dialog.querySelector('p')!;
    if (words.scrollHeight > words.clientHeight) words.tabIndex = 0;
  });
}

function build(
  text: string,
  title: string,
  buttons: readonly string[],
  isLoss = false,
): HTMLDialogElement {
  const heading = element('h2', { id: 'dialog-title', textContent: title, tabIndex: -1 });
  const words = element('p', { id: 'dialog-text', textContent: text });
  const choices = element('form', { method: 'dialog' });
  choices.append(
    ...buttons.map((label, index) =>
      element('button', { value: String(index + 1), textContent: label.trim() }),
    ),
  );
  choices.lastElementChild!.classList.toggle('danger', isLoss);
  const dialog = element('dialog', { className: 'dialog', role: 'alertdialog' });
  dialog.setAttribute('aria-labelledby', heading.id);
  dialog.setAttribute('aria-describedby', words.id);
  // A question gets the focus on its title, and so does an alert that opens while the user types: the next
  // key must not press a button.
  const isTyping = document.activeElement?.matches('input, select, textarea');
  const start = buttons.length > 1 || isTyping ? heading : choices.firstElementChild!;
  start.toggleAttribute('autofocus', true);
  dialog.append(heading, words, choices);
  return dialog;
}
