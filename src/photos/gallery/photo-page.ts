/** The page that shows one photo, which can be enlarged. */
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { getFile } from '../files/server-files.ts';
import markup from './photo-page.html?raw';
import { makeZoomable } from './zoom.ts';
import './gallery.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePhoto: {
      readonly title: string;
      readonly picture: File;
      /** The path of the photo in full size, '' if `picture` is that already. */
      readonly larger: string;
    };
  }
}

export function pagePhotoLoaded({ args, signal }: OpenPage<'pagePhoto'>): void {
  getDOM('photoTitle').textContent = args.title;
  const image = getDOM('photoShown', HTMLImageElement);
  const show = (picture: File) => {
    URL.revokeObjectURL(image.src);
    image.src = URL.createObjectURL(picture);
  };
  show(args.picture);
  signal.addEventListener('abort', () => URL.revokeObjectURL(image.src));
  makeZoomable(getDOM('photoBox'));

  const footer = getDOM('btnHighRes').parentElement!;
  footer.hidden = !args.larger;
  bindEvent('btnHighRes', 'click', async () => {
    const larger = await getFile(args.larger).catch((error: unknown) => {
      if (!(error instanceof RequestFailure)) throw error;
    });
    if (signal.aborted) return;
    if (!larger) return nalert(STRINGS.HIGH_RES_NOT_AVAILABLE_OFFLINE_GO_SETTINGS);
    show(larger);
    footer.hidden = true;
  });
}
