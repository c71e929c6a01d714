/** Shows a stored value now and whenever it has changed, until the signal ends. */
import { onChanged } from '../core/store/store.ts';
import type { Stored } from '../core/store/stored.ts';

export function watch<T>(
  stored: Stored<T>,
  show: (value: T) => void,
  signal: AbortSignal,
): Promise<void> {
  async function draw(): Promise<void> {
    const value = await stored.read();
    if (!signal.aborted) show(value);
  }
  onChanged((keys) => {
    if (keys.includes(stored.key)) void draw();
  }, signal);
  return draw();
}
