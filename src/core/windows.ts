/**
 * Messages between the client's windows. Browsers freeze a window in the background, on phones after a
 * minute. It still gets messages then, but whatever it begins to read from the database never ends, and
 * blocks the writes of all other windows. So messages wait until it wakes up.
 */
export function hear<T>(channel: BroadcastChannel, listen: (message: T) => void): void {
  let held: T[] | undefined;
  channel.addEventListener('message', ({ data }: MessageEvent<T>) => {
    if (held) held.push(data);
    else listen(data);
  });
  // Tests in Node have no document, and no such windows.
  const page = globalThis.document as Document | undefined;
  page?.addEventListener('freeze', () => (held ??= []));
  page?.addEventListener('resume', () => {
    const missed = held ?? [];
    held = undefined;
    missed.forEach(listen);
  });
}
