/**
 * The listeners of one kind of event. A listener is removed when its signal aborts. One that throws doesn't
 * keep the others from being called: its error reaches the error log like any other that nobody handled.
 */
export class Listeners<Detail = void> {
  readonly #target = new EventTarget();

  add(listener: (detail: Detail) => void, signal?: AbortSignal): void {
    this.#target.addEventListener(
      'event',
      (event) => listener((event as CustomEvent<Detail>).detail),
      signal ? { signal } : {},
    );
  }

  emit(detail: Detail): void {
    this.#target.dispatchEvent(new CustomEvent('event', { detail }));
  }
}
