/**
 * Told when the user has the client before them again, until the signal ends. Most never close it, and
 * nothing else says that it lay in a pocket, over a weekend maybe.
 */
export function onReturn(listener: () => void, signal: AbortSignal): void {
  document.addEventListener('visibilitychange', () => document.hidden || listener(), { signal });
}
