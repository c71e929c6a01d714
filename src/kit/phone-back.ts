/**
 * The phone's own Back. The browser's history holds one entry for each step back that the client
 * offers, and no more: so each press is one step, and the one after the last leaves the client as
 * the platform does.
 */

/** The entry of the history that we are on, counted from the client's first. */
let entry = entryOf(history.state);
/** The entries up to here exist and can be gone to again. */
let top = entry;
let below = 0;
let isHeld = false;
/** Where our own steps through the history lead while they last. */
let heading: number | undefined;
let pressed = (): void => {};

/** Says how many steps back there are now. */
export function offerBack(steps: number): void {
  below = steps;
  settle();
}

/** Offers a step even where no page lies below: the one on screen has something to ask first. */
export function holdPhone(isOn: boolean): void {
  isHeld = isOn;
  settle();
}

const offered = () => Math.max(below, isHeld ? 1 : 0);

/** Sets what a press does. Where it can't go back at once, the step is offered again meanwhile. */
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
