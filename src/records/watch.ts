/** Shows a stored value, such as a list, now and after every change, until the signal ends. */
import { onChanged } from '../core/store/store.ts';

export interface Watched<T> {
  /** The store keys that the value depends on. */
  readonly keys: readonly string[];
  read(): Promise<T>;
}

export function watch<T>(
  source: Watched<T>,
  show: (value: T) => void,
  signal: AbortSignal,
): Promise<void> {
  return watching(source, show, signal)();
}

/**
 * The same for a source whose value also depends on the user's choices. Returns a function that reads and
 * shows the value; the caller calls it first of all, and after each choice. If a read is overtaken by a later
 * one, it shows nothing and resolves with that one.
 */
export function watching<T>(
  source: Watched<T>,
  show: (value: T) => void,
  signal: AbortSignal,
): () => Promise<void> {
  let latest: Promise<void>;
  function draw(): Promise<void> {
    const drawn: Promise<void> = source.read().then((value) => {
      if (drawn !== latest) return latest;
      if (!signal.aborted) show(value);
      return undefined;
    });
    latest = drawn;
    return drawn;
  }
  onChanged((changed) => {
    if (source.keys.some((key) => changed.includes(key))) void draw();
  }, signal);
  return draw;
}
