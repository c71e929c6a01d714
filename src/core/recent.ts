/**
 * Whether `since` is less than `duration` ago. A time in the future isn't: the phone's clock was set back.
 */
export function isRecent(since: number, duration: number): boolean {
  const ago = Date.now() - since;
  return ago >= 0 && ago < duration;
}
