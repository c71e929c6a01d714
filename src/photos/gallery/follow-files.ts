/**
 * Downloads the files of an open record, and redraws its screen as they arrive.
 *
 *     const followed = await followFiles(redraw, signal);
 *     followed.are(files);
 *     gallery('WO', files, followed.shelf);
 */
import { usualPaths, type Attachment } from '../attachment.ts';
import { bringAtOnce } from '../files/bring.ts';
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
    /** Which files are on the device, as last looked up. */
    get shelf(): Shelf {
      return shelf;
    },
    /** Call it with the record's present files. */
    are(present: readonly Attachment[]): void {
      files = present;
      const next = files.flatMap((file) => usualPaths(file, shelf.isHighRes));
      if (next.join() === paths.join()) return;
      paths = next;
      if (isSeen) void look();
      bringing.abort();
      bringing = new AbortController();
      void bringAtOnce(paths, AbortSignal.any([signal, bringing.signal]));
    },
    /** Call it when the files are shown or hidden. */
    async see(isShown: boolean): Promise<void> {
      if (isShown) shelf = await shelfFor(files);
      isSeen = isShown;
    },
  };
}
