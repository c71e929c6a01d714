/** Covers the page while the user decides on a refresh, and while it runs. */
import { getDOM, show } from '../../kit/controls/binding.ts';
import { fragment } from '../../kit/markup.ts';
import { raceAbort } from '../engine/pause.ts';
import './banner.css';
import markup from './banner.html?raw';

let dialog: HTMLDialogElement | undefined;

/** Whether the user wants the newer data now. The question ends with the signal. */
export async function askToRefresh(signal: AbortSignal): Promise<boolean> {
  try {
    return (await raceAbort(open('alertBox1'), signal)) === 'refresh';
  } finally {
    dialog!.close();
  }
}

/** Stays until the work is done; the signal ends when the user has had enough of it. */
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

/** What is under way just now. */
export function sayProgress(text: string): void {
  getDOM('downloadMsg').textContent = text;
}

/** Shows one of the boxes; answers the value of the button that closed it. */
function open(box: 'alertBox1' | 'alertBox2'): Promise<string> {
  const banner = (dialog ??= build());
  show('alertBox1', box === 'alertBox1');
  show('alertBox2', box === 'alertBox2');
  banner.setAttribute('aria-labelledby', `${box}Title`);
  banner.returnValue = '';
  banner.showModal();
  return new Promise((resolve) => {
    banner.onclose = () => {
      // The browser tells of the last time late: it may be open again.
      if (!banner.open) resolve(banner.returnValue);
    };
  });
}

function build(): HTMLDialogElement {
  document.body.append(fragment(markup));
  return getDOM('pendingTransactionDiv', HTMLDialogElement);
}
