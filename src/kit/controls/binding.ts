/** Controls by their id. Each has one handler for an event, and none can be pressed twice. */

/** The element with this id. It is there once its page has been opened. */
export function getDOM<E extends HTMLElement = HTMLElement>(
  control: string | HTMLElement,
  kind: abstract new () => E = HTMLElement as never,
): E {
  const element = typeof control === 'string' ? document.getElementById(control) : control;
  if (element instanceof kind) return element;
  const name = typeof control === 'string' ? control : control.id;
  throw new Error(`No open page has a ${kind.name} ${name}.`);
}

export function show(control: string | HTMLElement, visible = true): void {
  getDOM(control).hidden = !visible;
}

export function hide(control: string | HTMLElement): void {
  show(control, false);
}

type Bound = 'click' | 'change' | 'input' | 'keydown' | 'focus' | 'blur';

/** Binding the same event again replaces the handler. A tap counts once, and so does a double tap. */
export function bindEvent<Name extends Bound>(
  control: string | HTMLElement,
  event: Name,
  handler: (event: HTMLElementEventMap[Name]) => unknown,
): void {
  const listener = event === 'click' ? tap(handler as (event: MouseEvent) => unknown) : handler;
  Object.assign(getDOM(control), { [`on${event}`]: (happened: never) => void listener(happened) });
}

let tapped: EventTarget | null = null;

/** The same for a control that is drawn: `@click=${tap(() => save())}`. */
export function tap<E extends UIEvent>(handler: (event: E) => unknown): (event: E) => void {
  return (event) => {
    const control = event.currentTarget as HTMLElement;
    // The work of the first tap is often done before the second one comes.
    const isRepeated = event.detail > 1 && control === tapped;
    tapped = control;
    if (!isRepeated) void busy(control, () => handler(event));
  };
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
