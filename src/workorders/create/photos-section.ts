/** Photos for the new work order: they stay on this device until it is saved. */
import { html, nothing } from 'lit-html';
import type { Steps } from '../../core/store/store.ts';
import { dateToQor } from '../../core/text/dates.ts';
import { tap } from '../../kit/controls/binding.ts';
import { storeKeyOf, type Draft } from '../../kit/drafts.ts';
import { ask } from '../../kit/pages.ts';
import { icon } from '../../kit/views/icons.ts';
import { decodeAttachment } from '../../photos/attachment.ts';
import { gallery, type Shelf } from '../../photos/gallery/gallery.ts';
import type { RecordFile } from '../../photos/pending-photos.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';
import { lastPosition } from '../../records/position/position.ts';
import type { Entered, EnteredPhoto } from './entered.ts';

/** A photo that was taken and not saved yet goes on with the order, where the next photo is added. */
export function unsavedPhotoTo(placeholder: string, photoKey: string): Steps {
  let photo: string | undefined;
  return [
    [
      storeKeyOf(photoKey),
      (stored) => {
        photo = stored;
        return undefined;
      },
    ],
    [storeKeyOf(`wo_${placeholder}_photo`), () => photo],
  ];
}

export function photosSection(
  typed: Draft<Entered>,
  begun: { readonly seed: WorkOrderSeed; readonly placeholder: string },
  photoKey: string,
  shelf: Shelf,
  redraw: () => void,
) {
  const given = (begun.seed.documents ?? []).map(decodeAttachment);

  async function add(): Promise<void> {
    await ask('pagePhotoOverlay', {
      draftKey: photoKey,
      async keep({ isFromCamera, ...photo }, alongside) {
        // One from the library may have been taken anywhere.
        const position = isFromCamera ? lastPosition() : undefined;
        const added = { ...photo, position, dateAdded: dateToQor(new Date()) };
        await typed.keepWith(alongside, { ...begun, photos: [...typed.value.photos, added] });
        redraw();
      },
    });
  }

  return () => {
    const files = [...given, ...typed.value.photos.map(toFile)];
    return html`${files.length > 0 ? gallery('WOCreate', files, shelf) : nothing}
      <button id="btnAddPhotoWOCreate" @click=${tap(add)}>${icon('camera')}Add Photo</button>`;
  };
}

function toFile({ address, comment, dateAdded }: EnteredPhoto): RecordFile {
  return decodeAttachment({ isPhoto: true, link: address, notes: comment, dateAdded });
}
