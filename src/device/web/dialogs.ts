/** Alerts and questions of the client's own: one at a time, in the order in which they were asked. */
import type { Dialogs } from '../services.ts';
import './dialogs.css';
import { element } from './element.ts';

export function webDialogs(): Dialogs {
  let open: HTMLDialogElement | undefined;
  let last = Promise.resolve(0);
  let dropped = 0;
  let asked = 0;

  function ask(...question: Parameters<typeof build>): Promise<number> {
    const turn = (asked += 1);
    last = last.then(async () => {
      if (turn <= dropped) return 0;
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
      if (all) dropped = asked;
      open?.close();
      return open !== undefined;
    },
  };
}

/** The number of the pressed button, from 1; a dialog closed in any other way has no return value. */
function answerOf(dialog: HTMLDialogElement): Promise<number> {
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      resolve(Number(dialog.returnValue));
    });
    document.body.append(dialog);
    dialog.showModal();
    // The keyboard reaches the end of a long text, too.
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
  // The focus starts on the title of a question, and on that of an alert that comes while the user types:
  // no stray key answers it.
  const isTyping = document.activeElement?.matches('input, select, textarea');
  const start = buttons.length > 1 || isTyping ? heading : choices.firstElementChild!;
  start.toggleAttribute('autofocus', true);
  dialog.append(heading, words, choices);
  return dialog;
}
