/** Shows a stored list now and whenever it has changed, until the signal ends. */
import { onChanged } from '../core/store/store.ts';

export interface Watched<T> {
  /** Whatever changes here changes the list. */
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
 * The same for a source that has other values once the user has chosen: what it answers shows them, the
 * first time, too. A reading that was begun before the latest one shows nothing, and is done with that one.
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
