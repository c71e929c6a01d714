/**
 * Photos of a record that isn't created yet. They are uploaded once it is, and deleted if the user discards
 * it.
 *
 *     const photos = await newPhotos(incident, { suffix: 'IncCrt', screen: 'inc' }, draw);
 *     html`${photos.draw()}`;
 *     const { writes, alongside } = await photos.upload(record);
 */
import { html, nothing } from 'lit-html';
import type { StoreOp, StoreOps } from '../core/store/store.ts';
import { dateToQor } from '../core/text/dates.ts';
import { tap } from '../kit/controls/binding.ts';
import { storeKeyOf } from '../kit/drafts.ts';
import { say } from '../kit/news.ts';
import { ask } from '../kit/pages.ts';
import { icon } from '../kit/views/icons.ts';
import type { NewEntry } from '../records/new-entry.ts';
import { lastingId } from '../records/reference.ts';
import type { Editable } from '../records/save.ts';
import { decodeAttachment } from './attachment.ts';
import { gallery, shelfFor } from './gallery/gallery.ts';
import type { RecordFile, RecordWithFiles } from './pending-photos.ts';
import { forgetTaken } from './taking/taken-photo.ts';
import { uploadPhotos, type NewPhoto, type Upload } from './upload.ts';

export interface EnteredPhoto extends NewPhoto {
  /** In the server's format. */
  readonly dateAdded: string;
}

interface Entered {
  readonly photos: readonly EnteredPhoto[];
}

interface Setup {
  /** The end of the elements' ids: `WOCreate`. */
  readonly suffix: string;
  /** The start of the draft keys on the screen of a created record: `wo`. */
  readonly screen: string;
  /** Files that the new record gets from another one. */
  readonly given?: readonly unknown[];
  /** Whether the user chooses if tenants see a photo; by default yes. */
  readonly asksForTenants?: boolean;
}

interface Entry<T extends Editable> extends NewEntry<Entered> {
  /** If another window has created the record meanwhile, saves the photo there. False if it hasn't. */
  readonly addToCreated: (add: (record: T) => Promise<Upload<T>>) => Promise<boolean>;
}

export async function newPhotos<Created extends Editable & RecordWithFiles>(
  { draftKey, typed, onDiscard, addToCreated }: Entry<Created>,
  { suffix, screen, given = [], asksForTenants = true }: Setup,
  redraw: () => void,
) {
  const photoKey = `${draftKey}_photo`;
  const photoKeyOf = (record: Editable) => `${screen}_${lastingId(record)}_photo`;
  const others = given.map(decodeAttachment);
  const shelf = await shelfFor(others);

  async function add(): Promise<void> {
    await ask('pagePhotoOverlay', {
      draftKey: photoKey,
      asksForTenants,
      async keep(photo, alongside) {
        const added = { ...photo, dateAdded: dateToQor(new Date()) };
        if (await addToCreated((record) => uploadToCreated(record, added, alongside))) {
          say('Photo saved');
          return;
        }
        await typed.keepWith(alongside, { photos: [...typed.value.photos, added] });
        redraw();
      },
    });
  }

  async function uploadToCreated(record: Created, photo: NewPhoto, alongside: StoreOps) {
    const { writes, alongside: pending } = await uploadPhotos<Created>(record, [photo]);
    // Its draft was moved to the created record, and must not be offered there once it is saved.
    const saved: StoreOp = [
      storeKeyOf(photoKeyOf(record)),
      (kept) => (kept?.includes(JSON.stringify(photo.address)) ? undefined : kept),
    ];
    return { writes, alongside: [...pending, ...alongside, saved] };
  }

  onDiscard(({ photos }) =>
    forgetTaken(
      photoKey,
      photos.map(({ address }) => address),
    ),
  );

  return {
    draw() {
      const files = [...others, ...typed.value.photos.map(toFile)];
      return html`${files.length > 0 ? gallery(suffix, files, shelf) : nothing}
        <button id="btnAddPhoto${suffix}" @click=${tap(add)}>${icon('camera')}Add Photo</button>`;
    },
    /** The writes that upload the photos, for the transaction that creates the record. */
    upload: async (record: Created): Promise<Upload<Created>> => {
      const { writes, alongside } = await uploadPhotos<Created>(record, typed.value.photos);
      return { writes, alongside: [...alongside, ...moveDraft(photoKey, photoKeyOf(record))] };
    },
  };
}

/** Moves a photo that was taken but not saved yet to the created record: Add Photo offers it there. */
function moveDraft(from: string, to: string): StoreOps {
  let photo: string | undefined;
  return [
    [
      storeKeyOf(from),
      (stored) => {
        photo = stored;
        return undefined;
      },
    ],
    [storeKeyOf(to), () => photo],
  ];
}

function toFile({ address, comment, dateAdded }: EnteredPhoto): RecordFile {
  return decodeAttachment({ isPhoto: true, link: address, notes: comment, dateAdded });
}
