/**
 * The files of an open record: whoever has it open finds them on the device when the network is gone, and
 * sees them come.
 *
 *     const files = await followFiles(redraw, signal);
 *     files.are(now);
 *     gallery('WO', now, files.shelf);
 */
import { usualPaths, type Attachment } from '../attachment.ts';
import { bring } from '../files/bring.ts';
import { onFiles } from '../files/server-files.ts';
import { shelfFor, type Shelf } from './gallery.ts';

export async function followFiles(redraw: () => void, signal: AbortSignal) {
  let shelf = await shelfFor([]);
  let files: readonly Attachment[] = [];
  let paths: readonly string[] = [];
  let isSeen = false;
  let bringing = new AbortController();

  async function look(): Promise<void> {
    shelf = await shelfFor(files);
    redraw();
  }
  onFiles((path) => {
    if (isSeen && paths.includes(path)) void look();
  }, signal);

  return {
    /** As it was at the last look. */
    get shelf(): Shelf {
      return shelf;
    },
    /** Says which files there are now. */
    are(now: readonly Attachment[]): void {
      files = now;
      const next = files.flatMap((file) => usualPaths(file, shelf.isHighRes));
      if (next.join() === paths.join()) return;
      paths = next;
      if (isSeen) void look();
      bringing.abort();
      bringing = new AbortController();
      void bring(paths, AbortSignal.any([signal, bringing.signal]));
    },
    /** Says whether they are on screen. */
    async see(now: boolean): Promise<void> {
      if (now) shelf = await shelfFor(files);
      isSeen = now;
    },
  };
}
