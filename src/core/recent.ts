/** Whether that was less than so long ago. After a phone's clock was set back, what lies ahead was not. */
export function isRecent(since: number, duration: number): boolean {
  const ago = Date.now() - since;
  return ago >= 0 && ago < duration;
}
