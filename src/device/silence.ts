/** Waits for whoever shows signs of life now and then: only a long silence ends its signal. */
export class Silence {
  readonly #patience: number;
  readonly #over = new AbortController();
  readonly signal: AbortSignal;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** In milliseconds. Another signal may end it sooner. */
  constructor(patience: number, sooner?: AbortSignal) {
    this.#patience = patience;
    this.signal = AbortSignal.any([this.#over.signal, ...(sooner ? [sooner] : [])]);
    this.#wait();
  }

  /** A sign of life. */
  readonly broken = (): void => {
    clearTimeout(this.#timer);
    this.#wait();
  };

  /** For whoever waits no more. */
  end(): void {
    clearTimeout(this.#timer);
  }

  #wait(): void {
    const giveUp = () => this.#over.abort(new DOMException('Nothing moves.', 'TimeoutError'));
    this.#timer = setTimeout(giveUp, this.#patience);
  }
}
