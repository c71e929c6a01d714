/** Opens a file of a record: a picture on a page of the client, any other file in the device's viewer. */
import { RequestFailure } from '../../core/requests/failure.ts';
import { readSettings } from '../../core/session/settings.ts';
import { agrees, nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import { transition } from '../../kit/pages.ts';
import { whileUserWaits } from '../../kit/turns.ts';
import { captionOf, fullSize, usualSize, type Attachment } from '../attachment.ts';
import { getFile } from '../files/server-files.ts';

/** Without SVG, which may contain scripts. */
const PICTURE = /^image\/(png|jpeg|gif|webp|avif|bmp)$/;

/** `failure` is shown if the file can't be downloaded. */
export async function openFile(
  attachment: Attachment,
  failure: string = STRINGS.CANT_DOWNLOAD_IMAGE,
): Promise<void> {
  const { path, file } = await whileUserWaits(() => read(attachment));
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
  const launch = () => device.links.launchApp(named);
  if (await launch()) return;
  // iPhones open a file only within seconds of a tap, and a slow download takes longer.
  if (!navigator.userActivation.isActive) {
    if (!(await agrees(STRINGS.FILE_IS_HERE, STRINGS.CANCEL_OPEN_BUTTONS)) || (await launch()))
      return;
  }
  await nalert(STRINGS.SORRY_FILES_NOT_SUPPORTED);
}

/** The file is undefined if it can't be downloaded now. */
async function read(attachment: Attachment) {
  const { chkHighRes } = await readSettings();
  const path = usualSize(attachment, chkHighRes === 'true');
  const file = await getFile(path).catch((error: unknown) => {
    if (!(error instanceof RequestFailure)) throw error;
  });
  return { path, file };
}
