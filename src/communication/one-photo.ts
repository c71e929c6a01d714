/**
 * The one photo that a message can have. It stays on this device until the message is sent or discarded.
 *
 *     const photo = await onePhoto(message, { suffix: 'BroadCast', add: 'btnAddPhotoBroadCast' }, draw);
 *     html`${photo.draw()}`;
 */
import { html } from 'lit-html';
import { nalert } from '../kit/dialogs.ts';
import { device } from '../device/bridge.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { tap } from '../kit/controls/binding.ts';
import { say } from '../kit/news.ts';
import { ask } from '../kit/pages.ts';
import { icon } from '../kit/views/icons.ts';
import { decodeAttachment } from '../photos/attachment.ts';
import { gallery, shelfFor } from '../photos/gallery/gallery.ts';
import { forgetTaken } from '../photos/taking/taken-photo.ts';
import type { NewEntry } from '../records/new-entry.ts';

interface WithPhoto {
  /** Its address on this device, '' for none. */
  readonly photo: string;
}

interface Entry extends NewEntry<WithPhoto> {
  readonly photoKey: string;
  /** Ends when the message was sent or discarded. */
  readonly messageSignal: AbortSignal;
}

interface Ids {
  /** The end of the photo's id, such as `BroadCast`. */
  readonly suffix: string;
  /** The id of the button that adds the photo. */
  readonly add: string;
}

export async function onePhoto(
  { photoKey, typed, onDiscard, messageSignal }: Entry,
  { suffix, add: addId }: Ids,
  redraw: () => void,
) {
  const shelf = await shelfFor([]);
  onDiscard(({ photo }) => forgetTaken(photoKey, [photo]));

  async function add(): Promise<void> {
    await ask('pagePhotoOverlay', {
      draftKey: photoKey,
      isPlain: true,
      async keep({ address }, alongside) {
        if (messageSignal.aborted) {
          say(STRINGS.ENDED_ELSEWHERE);
          return forgetTaken(photoKey, [address]);
        }
        await typed.keepWith(alongside, { photo: address });
        redraw();
      },
    });
  }

  async function remove(): Promise<void> {
    const { photo } = typed.value;
    typed.change({ photo: '' });
    redraw();
    await device.files.remove(photo);
  }

  return {
    remove,
    /** `obstacle` says why no photo can be added, if that is so. */
    draw(obstacle?: string) {
      const { photo } = typed.value;
      if (photo) {
        const file = decodeAttachment({ isPhoto: true, link: photo });
        return html`${gallery(suffix, [file], shelf)}
          <button id="btnRemove${suffix}Photo" @click=${tap(remove)}>
            ${icon('trash')}Remove Photo
          </button>`;
      }
      return html`<button
        id=${addId}
        aria-disabled=${obstacle !== undefined}
        @click=${tap(() => (obstacle ? nalert(obstacle) : add()))}
      >
        ${icon('camera')}Add a Photo
      </button>`;
    },
  };
}
