/**
 * The phone's own Back. The browser's history holds one entry for each step back that the client
 * offers, and no more: so each press is one step, and the one after the last leaves the client as
 * the platform does.
 */

/** The entry of the history that we are on, counted from the client's first. */
let place = placeOf(history.state);
/** The entries up to here exist and can be gone to again. */
let top = place;
let below = 0;
let isHeld = false;
/** Where our own way through the history leads while it lasts. */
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
  while (offered() > place && place === top) {
    place += 1;
    top = place;
    history.pushState({ place }, '');
  }
  if (offered() === place) return;
  heading = Math.min(offered(), top);
  history.go(heading - place);
}

function placeOf(state: unknown): number {
  return (state as { place?: number } | null)?.place ?? 0;
}

history.scrollRestoration = 'manual';
addEventListener('popstate', ({ state }) => {
  place = placeOf(state);
  const byUser = place !== heading;
  heading = undefined;
  if (byUser && place < offered()) pressed();
  settle();
});
