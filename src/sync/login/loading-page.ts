/** The page that shows the progress of a first load, and lets the user leave it. */
import { html, render, type TemplateResult } from 'lit-html';
import { VERSION } from '../../core/constants.ts';
import { bindEvent, getDOM, show } from '../../kit/controls/binding.ts';
import { holdBack } from '../../kit/leaving.ts';
import { type Visit } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { unavailable } from '../../kit/views/states.ts';
import { loadEverything, type View, type WatchedKind } from './load-everything.ts';
import './loading-page.css';
import markup from './loading-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageLoading: {
      readonly kind: WatchedKind;
      /** Called when the page is done: true if the user goes on to the main menu. */
      readonly leave: (goesOn: boolean) => void;
    };
  }
}

export function pageLoadingLoaded(): void {
  getDOM('divVersionCopy').textContent = `Version: ${VERSION}`;
}

export async function pageLoadingShown({
  args: { kind, leave: answer },
  signal,
}: Visit<'pageLoading'>): Promise<void> {
  const leave = () => answer(false);
  signal.addEventListener('abort', leave);
  bindEvent('btnBackLoading', 'click', leave);
  // The phone's own Back is pressed too easily to end a long load.
  holdBack(() => false, signal);
  bindEvent('btnDoneLoading', 'click', () => answer(true));

  let view: View = {
    title: 'Loading...',
    text: '',
    status: '',
    step: '',
    done: 0,
    isOffline: false,
    missed: [],
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const draw = () => {
    timer = undefined;
    // Progress may still arrive after the user has left.
    if (signal.aborted) return;
    getDOM('loadingTopText').textContent = view.title;
    render(view.isOffline ? waiting(leave) : working(view), getDOM('loadingProgress'));
  };
  const change = (changes: Partial<View>) => {
    view = { ...view, ...changes };
    // Drawing more often than anybody can read would slow down the load.
    timer ??= setTimeout(draw, 100);
  };
  draw();
  setDone(false);
  let isLoaded = false;
  try {
    isLoaded = await loadEverything(kind, signal, change);
  } finally {
    clearTimeout(timer);
    if (!isLoaded) leave();
  }
  if (!isLoaded) return;
  getDOM('loadingTopText').textContent = 'All Done!';
  render(done(view), getDOM('loadingProgress'));
  setDone(true);
  // A screen reader then says the button with its description: that the load has ended.
  getDOM('btnDoneLoading').focus();
}

function setDone(isDone: boolean): void {
  show('btnBackLoading', !isDone);
  show(getDOM('btnDoneLoading').parentElement!, isDone);
}

function working({ text, status, step, done }: View): TemplateResult {
  return html`<div class="message">
      <span class="spinner" id="pLoadingLoading"></span>
      <p id="spanLoadingBuildings">${text}</p>
    </div>
    <label class="progress">
      <span><small>${step}</small><span id="currentlyLoading">${status}</span></span>
      <progress max="1" .value=${done}></progress>
    </label>`;
}

const waiting = (leave: () => void): TemplateResult =>
  unavailable({
    title: 'No connection to the server',
    text: 'Loading goes on by itself as soon as there is one. What is already here stays on this device.',
    action: { label: 'Back to Log In', run: leave },
  });

const done = ({ missed }: View): TemplateResult =>
  html`<div class="message">
    ${icon('check')}
    ${
      missed.length === 0
        ? html`<p>We have pre-loaded your data, so you can access it everywhere.</p>`
        : html`<p>
              We have pre-loaded your data. The server can’t give all of it just now: the rest comes
              by itself.
            </p>
            <p>Still to come: ${missed.join(', ')}</p>`
    }
    <strong>Come on in, and get to work!</strong>
  </div>`;
