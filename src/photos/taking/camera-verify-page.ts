/** The page that shows a photo before it is saved, with a field for the comment. */
import { html, nothing, render } from 'lit-html';
import { confirm } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import type { Draft } from '../../kit/drafts.ts';
import { attempt } from '../../kit/failures.ts';
import { holdBack } from '../../kit/leaving.ts';
import { type Visit } from '../../kit/pages.ts';
import { trackPosition } from '../../records/position/position.ts';
import markup from './camera-verify-page.html?raw';
import { keepTaken, type KeepPhoto, type TakenPhoto } from './taken-photo.ts';
import './taking.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageCameraVerify: {
      readonly picture: File;
      readonly unsaved: Draft<TakenPhoto>;
      readonly keep: KeepPhoto;
      /** As for `pagePhotoOverlay`. */
      readonly asksForTenants?: boolean;
    };
  }
  interface Answers {
    /** Given once the photo is saved or discarded. */
    pageCameraVerify: { readonly wantsMore: boolean; readonly isPublic: boolean };
  }
}

const DISCARD = 1;
const SAVE = 2;

export function pageCameraVerifyShown({
  args: { picture, unsaved, keep, asksForTenants = true },
  answer,
  signal,
}: Visit<'pageCameraVerify'>): void {
  trackPosition(signal);
  const image = getDOM('imgPreviewPhoto', HTMLImageElement);
  image.src = URL.createObjectURL(picture);
  signal.addEventListener('abort', () => URL.revokeObjectURL(image.src));
  const { comment, isPublic } = unsaved.value;
  render(
    html`${textField({
      id: 'txtPhotoComment',
      label: STRINGS.PHOTO_COMMENT,
      value: comment,
      change: (text) => unsaved.change({ comment: text }),
      longest: 150,
      lines: 2,
    })}
    ${
      asksForTenants
        ? tick({
            id: 'displayToTenant',
            label: STRINGS.PHOTO_FOR_TENANT,
            isTicked: isPublic,
            change: (isTicked) => unsaved.change({ isPublic: isTicked }),
          })
        : nothing
    }`,
    getDOM('photoFields'),
  );

  async function discard(): Promise<void> {
    const { address } = unsaved.value;
    await unsaved.discard();
    if (address) await device.files.remove(address);
  }

  /** A photo that is being saved can't be discarded, nor the other way round. */
  let isDone = false;
  async function once(work: () => Promise<unknown>): Promise<void> {
    if (isDone) return;
    isDone = true;
    try {
      await work();
    } catch (error) {
      isDone = false;
      throw error;
    }
  }
  async function saveAndLeave(wantsMore: boolean): Promise<void> {
    const { isPublic } = unsaved.value;
    await keepTaken(unsaved, picture, keep);
    await answer({ wantsMore, isPublic });
  }

  bindEvent('btnSavePic', 'click', () => once(() => saveAndLeave(false)));
  bindEvent('addAnotherPhotoID', 'click', () => once(() => saveAndLeave(true)));
  bindEvent('btnCancelPic', 'click', () =>
    once(async () => {
      await discard();
      await answer({ wantsMore: false, isPublic: false });
    }),
  );
  holdBack(async () => {
    if (isDone) return false;
    const pressed = await confirm(STRINGS.SAVE_PHOTO, STRINGS.DISCARD_SAVE_BUTTONS);
    if (pressed === DISCARD) await once(discard);
    if (pressed === SAVE) await attempt(() => once(() => saveAndLeave(false)));
    return pressed === DISCARD;
  }, signal);
}
