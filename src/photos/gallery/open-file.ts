/** Opens a file of a record: a picture on a page of the client, any other file in the device's viewer. */
import { RequestFailure } from '../../core/requests/failure.ts';
import { readSettings } from '../../core/session/settings.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import { onTurn, transition } from '../../kit/pages.ts';
import { captionOf, fullSize, usualSize, type Attachment } from '../attachment.ts';
import { getFile } from '../files/server-files.ts';

/** Without SVG, which may contain scripts. */
const PICTURE = /^image\/(png|jpeg|gif|webp|avif|bmp)$/;

let latest = new AbortController();

/**
 * The download may take long. If the user leaves the page or opens another file meanwhile, this one isn't
 * opened. `failure` is shown if it can't be downloaded.
 */
export async function openFile(
  attachment: Attachment,
  failure: string = STRINGS.CANT_DOWNLOAD_IMAGE,
): Promise<void> {
  latest.abort();
  const opening = (latest = new AbortController());
  onTurn(() => opening.abort(), opening.signal);
  const { chkHighRes } = await readSettings();
  const path = usualSize(attachment, chkHighRes === 'true');
  const file = await getFile(path).catch((error: unknown) => {
    if (!(error instanceof RequestFailure)) throw error;
  });
  if (opening.signal.aborted) return;
  if (!file) {
    await nalert(failure);
    return;
  }
  if (PICTURE.test(file.type)) {
    const larger = fullSize(attachment);
    const title = captionOf(attachment);
    await transition('pagePhoto', { title, picture: file, larger: larger === path ? '' : larger });
    return;
  }
  const named = new File([file], attachment.filename || file.name, { type: file.type });
  if (!(await device.links.launchApp(named))) await nalert(STRINGS.SORRY_FILES_NOT_SUPPORTED);
}
