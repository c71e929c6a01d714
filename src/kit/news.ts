/** The line below the page: what was just done, what the user waits for, and what isn't sent yet. */
import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { stay } from '../core/session/stay.ts';
import { tap } from './controls/binding.ts';
import { newsLine } from './frame.ts';
import { icon, type IconName } from './views/icons.ts';

/** In milliseconds: how long a message stays, so that it can be read without hurry. */
const READING_TIME = 5000;
/** In milliseconds. Quicker work isn't mentioned. */
const MENTION_AFTER = 200;

interface Said {
  readonly text: string;
  readonly sign: IconName;
  readonly isVisible: boolean;
}

let said: Said | undefined;
const awaited = new Set<{ readonly text: string }>();
let state: Sending = { isOffline: false, waiting: 0 };
let timer: ReturnType<typeof setTimeout> | undefined;

/** Says that something was done, for a few seconds. What needs an answer is a dialog instead. */
export function say(text: string): void {
  showMessage({ text, sign: 'check', isVisible: true });
}

/**
 * Says that what the user has tapped was not done, since they have turned to something else. Whoever has logged
 * out hears nothing.
 */
export function sayNotDone(text: string): void {
  if (!stay().aborted) showMessage({ text, sign: 'info', isVisible: true });
}

/** Says that something was done, for screen readers alone: all others see the result where they have tapped. */
export function sayAloud(text: string): void {
  showMessage({ text, sign: 'check', isVisible: false });
}

export function clearMessage(): void {
  said = undefined;
  draw();
}

function showMessage(news: Said): void {
  said = news;
  draw();
  clearTimeout(timer);
  timer = setTimeout(clearMessage, READING_TIME);
}

/** Says what the user waits for until the work is done. */
export async function sayWhile<T>(text: string, work: Promise<T>): Promise<T> {
  const wait = { text };
  const sign = setTimeout(() => {
    awaited.add(wait);
    draw();
  }, MENTION_AFTER);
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
  /** Given in offline mode: opens the setting that ends it. */
  readonly openSwitch?: (() => unknown) | undefined;
  /** Given in ON-DEMAND mode, where the user decides when to send. */
  readonly send?: (() => unknown) | undefined;
}

/** Shows whether the phone is offline, and how many changes wait on it. */
export function showSending(now: Sending): void {
  state = now;
  draw();
}

/** All messages have the same place, the latest on top. */
function draw(): void {
  render(
    html`${sending()}
    ${[...awaited].map(
      ({ text }) =>
        html`<p class="said" aria-atomic="true">
          <span class="spinner"></span><span class="words">${text}</span>
        </p>`,
    )}
    ${said ? keyed(said, saying(said)) : nothing}`,
    newsLine,
  );
}

function sending() {
  const { isOffline, waiting, openSwitch, send } = state;
  // The button comes with the next change. Its room is kept, so that the page doesn't move then.
  newsLine.classList.toggle('tall', (openSwitch ?? send) !== undefined);
  if (!isOffline && waiting === 0) return nothing;
  return html`<p class="sending" aria-atomic="true">
    ${icon(isOffline ? 'offline' : 'upload')}<span class="words">${words()}</span>
    ${
      openSwitch
        ? html`<button id="btnOpenSwitch" @click=${tap(openSwitch)}>Settings</button>`
        : send && waiting > 0
          ? html`<button id="btnSendNow" @click=${tap(send)}>Send</button>`
          : nothing
    }
  </p>`;
}

/** A new element each time, so that a screen reader also reads the same words twice. */
const saying = ({ text, sign, isVisible }: Said) =>
  html`<p class=${isVisible ? 'said' : 'unseen'} aria-atomic="true">
    ${icon(sign)}<span class="words">${text}</span>
  </p>`;

/** In a narrow line the end is cut off, but never the number of changes. */
function words(): string {
  const { isOffline, waiting, openSwitch } = state;
  const mode = openSwitch ? 'Offline mode is on' : 'Offline';
  if (waiting === 0) return `${mode}. You can go on working`;
  const changes = waiting === 1 ? '1 change' : `${waiting} changes`;
  if (!isOffline) return `${changes} waiting to be sent`;
  const saved = `${changes} saved on this phone`;
  return openSwitch ? `${saved}. ${mode}` : `${mode}. ${saved}`;
}

newsLine.setAttribute('role', 'status');
// Screen readers read only the new message, not those beside it once more.
newsLine.setAttribute('aria-atomic', 'false');
