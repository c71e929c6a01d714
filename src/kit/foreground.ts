/**
 * Calls the listener when the client comes back into sight, until the signal ends. Most users never close the
 * client, so this is the only sign that it lay in a pocket, maybe over a weekend.
 */
export function onForeground(listener: () => void, signal: AbortSignal): void {
  document.addEventListener('visibilitychange', () => document.hidden || listener(), { signal });
}
