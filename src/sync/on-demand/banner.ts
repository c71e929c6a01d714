/** Covers the page while the user decides on a refresh, and while it runs. */
import { getDOM, show } from '../../kit/controls/binding.ts';
import { fragment } from '../../kit/markup.ts';
import './banner.css';
import markup from './banner.html?raw';

let dialog: HTMLDialogElement | undefined;

/** Whether the user wants the newer data now. */
export async function askToRefresh(): Promise<boolean> {
  return (await open('alertBox1')) === 'refresh';
}

/** Stays until the work is done; the signal ends when the user has had enough of it. */
export async function showRefreshing<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const cancelled = new AbortController();
  void open('alertBox2').then(() => cancelled.abort());
  say('');
  try {
    return await work(cancelled.signal);
  } finally {
    dialog!.close();
  }
}

/** What is under way just now. */
export function say(text: string): void {
  getDOM('downloadMsg').textContent = text;
}

/** Shows one of the boxes; answers the value of the button that closed it. */
function open(box: 'alertBox1' | 'alertBox2'): Promise<string> {
  dialog ??= build();
  show('alertBox1', box === 'alertBox1');
  show('alertBox2', box === 'alertBox2');
  dialog.returnValue = '';
  dialog.showModal();
  return new Promise((resolve) => {
    dialog!.addEventListener('close', () => resolve(dialog!.returnValue), { once: true });
  });
}

function build(): HTMLDialogElement {
  document.body.append(fragment(markup));
  return getDOM('pendingTransactionDiv', HTMLDialogElement);
}
