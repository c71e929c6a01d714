/**
 * The phone's own Back. The browser's history has exactly one entry for each step back that the client
 * offers. So each press goes back one step, and one more leaves the client, as usual on the platform.
 */

/** The entry of the history that we are on, counted from the client's first. */
let entry = entryOf(history.state);
/** The last entry that exists. The history can go forward up to it. */
let top = entry;
let below = 0;
let isHeld = false;
/** While the client itself moves through the history: the entry that it moves to. */
let heading: number | undefined;
let pressed = (): void => {};

/** Says how many steps back there are now. */
export function offerBack(steps: number): void {
  below = steps;
  settle();
}

/** Offers a step even if no page lies below, because the page on screen has a question to ask first. */
export function holdPhone(isOn: boolean): void {
  isHeld = isOn;
  settle();
}

const offered = () => Math.max(below, isHeld ? 1 : 0);

/** Sets what a press does. If the user stays on the page, the step is offered again. */
export function onPhoneBack(handler: () => void): void {
  pressed = handler;
}

function settle(): void {
  if (heading !== undefined) return;
  while (offered() > entry && entry === top) {
    entry += 1;
    top = entry;
    history.pushState({ entry }, '');
  }
  if (offered() === entry) return;
  heading = Math.min(offered(), top);
  history.go(heading - entry);
}

function entryOf(state: unknown): number {
  return (state as { entry?: number } | null)?.entry ?? 0;
}

history.scrollRestoration = 'manual';
addEventListener('popstate', ({ state }) => {
  entry = entryOf(state);
  const byUser = entry !== heading;
  heading = undefined;
  if (byUser && entry < offered()) pressed();
  settle();
});
addEventListener('pageshow', ({ persisted }) => {
  // The user comes back from another site, and going forward would lead there again.
  if (persisted) top = entry;
});
