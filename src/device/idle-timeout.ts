/** A timeout that starts again at every sign of progress: its signal aborts after too long without one. */
export class IdleTimeout {
  readonly #duration: number;
  readonly #controller = new AbortController();
  readonly signal: AbortSignal;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** In milliseconds. `signal` aborts too when the other signal does. */
  constructor(duration: number, other?: AbortSignal) {
    this.#duration = duration;
    this.signal = AbortSignal.any([this.#controller.signal, ...(other ? [other] : [])]);
    this.#start();
  }

  readonly restart = (): void => {
    clearTimeout(this.#timer);
    this.#start();
  };

  /** Stops the timer once the work is done. */
  clear(): void {
    clearTimeout(this.#timer);
  }

  #start(): void {
    const abort = () => this.#controller.abort(new DOMException('Nothing moves.', 'TimeoutError'));
    this.#timer = setTimeout(abort, this.#duration);
  }
}
