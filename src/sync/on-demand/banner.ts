/** A dialog that asks whether to refresh, and shows the progress of a refresh. */
import { getDOM, show } from '../../kit/controls/binding.ts';
import { fragment } from '../../kit/markup.ts';
import { raceAbort } from '../../core/race-abort.ts';
import './banner.css';
import markup from './banner.html?raw';

let dialog: HTMLDialogElement | undefined;

/** Whether the user wants the newer data now. The question closes when the signal aborts. */
export async function askToRefresh(signal: AbortSignal): Promise<boolean> {
  try {
    return (await raceAbort(open('alertBox1'), signal)) === 'refresh';
  } finally {
    dialog!.close();
  }
}

/** Shows the progress until the work is done. The work's signal aborts when the user cancels. */
export async function showRefreshing<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const cancelled = new AbortController();
  void open('alertBox2').then(() => cancelled.abort());
  sayProgress('');
  try {
    return await work(cancelled.signal);
  } finally {
    dialog!.close();
  }
}

/** Sets the text under the title of a running refresh. */
export function sayProgress(text: string): void {
  getDOM('downloadMsg').textContent = text;
}

/** Opens the dialog with one of its boxes. Resolves to the value of the button that closed it. */
function open(box: 'alertBox1' | 'alertBox2'): Promise<string> {
  const banner = (dialog ??= build());
  show('alertBox1', box === 'alertBox1');
  show('alertBox2', box === 'alertBox2');
  banner.setAttribute('aria-labelledby', `${box}Title`);
  banner.returnValue = '';
  banner.showModal();
  return new Promise((resolve) => {
    banner.onclose = () => {
      // The event comes late: the dialog may have been opened again since.
      if (!banner.open) resolve(banner.returnValue);
    };
  });
}

function build(): HTMLDialogElement {
  document.body.append(fragment(markup));
  return getDOM('pendingTransactionDiv', HTMLDialogElement);
}
