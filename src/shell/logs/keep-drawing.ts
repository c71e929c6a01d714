/** Draws now and after every interval, until the page is left. */
export async function keepDrawing(
  draw: () => Promise<void>,
  interval: number,
  signal: AbortSignal,
): Promise<void> {
  while (!signal.aborted) {
    await draw();
    await new Promise((resolve) => setTimeout(resolve, interval));
  }
}
