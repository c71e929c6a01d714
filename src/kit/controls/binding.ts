/** Controls by their id. Each has one handler for an event, and none is pressed while it is at work. */
import { onQueue } from '../../core/queue/events.ts';
import { attempt } from '../failures.ts';
import { beginAtHeadline } from '../page-title.ts';
import { painted } from '../painted.ts';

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

/** What a quick series of taps has begun with. */
let tapped: EventTarget | null = null;
let hasSaved = false;
onQueue(({ type }) => {
  if (type === 'kept') hasSaved = true;
});

/**
 * The same for a control that is drawn: `@click=${tap(() => save())}`. Quick taps all count, but for
 * those that come after the first one has changed something: the second half of a double tap must
 * neither save once more nor press what has come up under the finger.
 */
export function tap<E extends UIEvent>(handler: (event: E) => unknown): (event: E) => void {
  return (event) => {
    const control = event.currentTarget as HTMLElement;
    const section = control.closest('details')?.querySelector('summary');
    if (event.detail > 1) {
      if (control !== tapped || hasSaved) return;
    } else {
      tapped = control;
      hasSaved = false;
    }
    void attempt(() => busy(control, () => handler(event))).then(() => goOnFrom(control, section));
  };
}

/**
 * Where a control has made an end of itself, those who use the keyboard or listen go on at its section,
 * or begin anew.
 */
async function goOnFrom(control: HTMLElement, section?: HTMLElement | null): Promise<void> {
  // What was saved is drawn behind it.
  await painted();
  const isThere = control.isConnected && !control.matches(':disabled');
  const { activeElement: focused, body } = document;
  if (isThere || (focused !== body && focused !== control)) return;
  if (section?.checkVisibility()) section.focus({ preventScroll: true });
  else beginAtHeadline();
}

/** In milliseconds. What is done sooner shows no sign of work: drawing it would only keep the result waiting. */
const NOTICED = 200;

/**
 * Runs the work that a control stands for, which shows meanwhile that it is at work. Asked again
 * before it is done, it does nothing and answers undefined.
 */
export async function busy<T>(
  control: string | HTMLElement,
  work: () => T,
): Promise<Awaited<T> | undefined> {
  const element = getDOM(control);
  if (element.hasAttribute('aria-busy')) return undefined;
  element.setAttribute('aria-busy', 'false');
  const sign = setTimeout(() => element.setAttribute('aria-busy', 'true'), NOTICED);
  try {
    return await work();
  } finally {
    clearTimeout(sign);
    element.removeAttribute('aria-busy');
  }
}
