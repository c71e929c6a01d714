/**
 * Finds controls by their id and binds their events. A control ignores taps while its handler is still
 * working.
 */
import { onQueue } from '../../core/queue/events.ts';
import { attempt } from '../failures.ts';
import { beginAtHeadline } from '../page-title.ts';
import { painted } from '../painted.ts';
import { isRepeated } from './double-tap.ts';

/** The element with this id, on the page that is on screen. */
export function getDOM<E extends HTMLElement = HTMLElement>(
  control: string | HTMLElement,
  kind: abstract new () => E = HTMLElement as never,
): E {
  const element = typeof control === 'string' ? document.getElementById(control) : control;
  if (element instanceof kind) return element;
  const name = typeof control === 'string' ? control : control.id;
  throw new Error(`The page on screen has no ${kind.name} ${name}.`);
}

export function show(control: string | HTMLElement, visible = true): void {
  getDOM(control).hidden = !visible;
}

type Bound = 'click' | 'change' | 'input' | 'keydown' | 'focus' | 'blur';

/** Binding the same event again replaces the handler. */
export function bindEvent<Name extends Bound>(
  control: string | HTMLElement,
  event: Name,
  handler: (event: HTMLElementEventMap[Name]) => unknown,
): void {
  const listener =
    event === 'click'
      ? tap(handler as (event: MouseEvent) => unknown)
      : (happened: never) => void attempt(() => handler(happened));
  Object.assign(getDOM(control), { [`on${event}`]: listener });
}

/** The control that the first of several quick taps went to, and whether a change was saved since. */
let firstTapped: EventTarget | null = null;
let hasSaved = false;
onQueue(({ type }) => {
  if (type === 'kept') hasSaved = true;
});

/**
 * The click handler for a control that lit-html draws: `@click=${tap(() => save())}`. All quick taps on a
 * control count, but only until one of them has saved something: the second half of a double tap must neither
 * save again nor press what has appeared under the finger.
 */
export function tap<E extends UIEvent>(handler: (event: E) => unknown): (event: E) => void {
  return (event) => {
    const control = event.currentTarget as HTMLElement;
    const section = control.closest('details')?.querySelector('summary');
    if (isRepeated()) {
      if (control !== firstTapped || hasSaved) return;
    } else {
      firstTapped = control;
      hasSaved = false;
    }
    void attempt(() => busy(control, () => handler(event))).then(() =>
      restoreFocus(control, section),
    );
  };
}

/**
 * If the control is gone after the tap, moves the keyboard's focus to its section, or else to the headline.
 */
async function restoreFocus(control: HTMLElement, section?: HTMLElement | null): Promise<void> {
  // What the tap has changed is drawn a moment later.
  await painted();
  const isThere = control.isConnected && !control.matches(':disabled');
  const { activeElement: focused, body } = document;
  if (isThere || (focused !== body && focused !== control)) return;
  if (section?.checkVisibility()) section.focus({ preventScroll: true });
  else beginAtHeadline();
}

/** In milliseconds. Quicker work shows no spinner: drawing one would only delay the result. */
const SPINNER_DELAY = 200;

/**
 * Runs the work of a control, and marks the control as busy meanwhile. While it is busy, another call does
 * nothing and answers undefined.
 */
export async function busy<T>(
  control: string | HTMLElement,
  work: () => T,
): Promise<Awaited<T> | undefined> {
  const element = getDOM(control);
  if (element.hasAttribute('aria-busy')) return undefined;
  element.setAttribute('aria-busy', 'false');
  const spinner = setTimeout(() => element.setAttribute('aria-busy', 'true'), SPINNER_DELAY);
  try {
    return await work();
  } finally {
    clearTimeout(spinner);
    element.removeAttribute('aria-busy');
  }
}
