/** Short news below the page: what was just done, what the user waits for, and what is still on its way. */
import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { tap } from './controls/binding.ts';
import { newsLine } from './frame.ts';
import { icon } from './views/icons.ts';

/** Long enough to be read without hurry. */
const READ = 5000;
/** What is done sooner needs no word. In milliseconds, too. */
const NOTICED = 200;

interface Said {
  readonly text: string;
  readonly isSeen: boolean;
}

let said: Said | undefined;
const awaited = new Set<{ readonly text: string }>();
let state: Sending = { isOffline: false, waiting: 0 };
let timer: ReturnType<typeof setTimeout> | undefined;

/** Says that something was done, for a few seconds. What needs an answer is a dialog instead. */
export function say(text: string): void {
  bring({ text, isSeen: true });
}

/** The same for those who listen alone: all others see it where they have tapped. */
export function sayAloud(text: string): void {
  bring({ text, isSeen: false });
}

/** Says it no longer: the one whom it was for has gone, or had time enough to read it. */
export function clearMessage(): void {
  said = undefined;
  draw();
}

function bring(news: Said): void {
  said = news;
  draw();
  clearTimeout(timer);
  timer = setTimeout(clearMessage, READ);
}

/** Says what the user waits for until it is there. */
export async function sayWhile<T>(text: string, work: Promise<T>): Promise<T> {
  const wait = { text };
  const sign = setTimeout(() => {
    awaited.add(wait);
    draw();
  }, NOTICED);
  try {
    return await work;
  } finally {
    clearTimeout(sign);
    if (awaited.delete(wait)) draw();
  }
}

interface Sending {
  readonly isOffline: boolean;
  readonly waiting: number;
  /** For a user who has shut out the network: where they let it in again. */
  readonly openSwitch?: (() => unknown) | undefined;
  /** For a user who decides when that is. */
  readonly send?: (() => unknown) | undefined;
}

/** Keeps in sight whether the network is gone and how many changes wait on this phone. */
export function showSending(now: Sending): void {
  state = now;
  draw();
}

/** All at the same place, the last one on top. */
function draw(): void {
  render(
    html`${sending()}
    ${[...awaited].map(
      ({ text }) =>
        html`<p class="said" aria-atomic="true"><span class="spinner"></span>${text}</p>`,
    )}
    ${said ? keyed(said, saying(said)) : nothing}`,
    newsLine,
  );
}

function sending() {
  const { isOffline, waiting, openSwitch, send } = state;
  // Whoever sends when they want has the button's room kept, since it comes with their next tap.
  newsLine.classList.toggle('tall', (openSwitch ?? send) !== undefined);
  if (!isOffline && waiting === 0) return nothing;
  return html`<p class="sending" aria-atomic="true">
    ${icon(isOffline ? 'offline' : 'upload')}${words()}
    ${
      openSwitch
        ? html`<button id="btnOpenSwitch" @click=${tap(openSwitch)}>Settings</button>`
        : send && waiting > 0
          ? html`<button id="btnSendNow" @click=${tap(send)}>Send</button>`
          : nothing
    }
  </p>`;
}

/** Drawn anew each time: the same words said twice are heard twice. */
const saying = ({ text, isSeen }: Said) =>
  html`<p class=${isSeen ? 'said' : 'unseen'} aria-atomic="true">${icon('check')}${text}</p>`;

function words(): string {
  const { isOffline, waiting, openSwitch } = state;
  const mode = openSwitch ? 'Offline mode is on' : 'Offline';
  if (waiting === 0) return `${mode}. You can go on working`;
  const changes = waiting === 1 ? '1 change' : `${waiting} changes`;
  return isOffline ? `${mode}. ${changes} saved on this phone` : `${changes} waiting to be sent`;
}

newsLine.setAttribute('role', 'status');
// What is new is read out, and not all that stands beside it once more.
newsLine.setAttribute('aria-atomic', 'false');
