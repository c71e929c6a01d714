/**
 * The Files section of a record's screen, and its buttons for adding photos. A kind of record reads its files
 * for all its sections, and says when photos may be added:
 *
 *     know: async (order) => ({ files: await filesOfRecord(order) }),
 *     sections: [filesSection({ suffix: 'WO', mayAdd: ({ record }) => … })],
 */
import { html, nothing } from 'lit-html';
import type { Coordinates } from '../device/services.ts';
import { tap } from '../kit/controls/binding.ts';
import { say } from '../kit/news.ts';
import { ask } from '../kit/pages.ts';
import { icon } from '../kit/views/icons.ts';
import type { Editor, MakeSection, SectionProps } from '../records/editor/section.ts';
import type { Editable, Write } from '../records/save.ts';
import { followFiles } from './gallery/follow-files.ts';
import { gallery } from './gallery/gallery.ts';
import { withRefused, type RecordFile, type RecordWithFiles } from './pending-photos.ts';
import { uploadPhotos } from './upload.ts';

type Filed = Editable & RecordWithFiles;

/** What these sections need of what the screen has read. */
export interface Files {
  readonly files: readonly RecordFile[];
}

export interface RecordPhotos<T extends Editable, Known> {
  /** The end of the elements' ids: `WO`. */
  readonly suffix: string;
  readonly mayAdd: (props: SectionProps<T, Known>) => boolean;
  /** The writes that set the record's position from that of a photo. */
  readonly locate?: (record: T, position: Coordinates) => readonly Write<T>[];
  /** Adapts the upload if the server expects another request for such records. */
  readonly toWrite?: (upload: Write<T>) => Write<T>;
}

export function filesSection<T extends Filed, Known extends Files>(
  photos: RecordPhotos<T, Known>,
): MakeSection<T, Known> {
  return async (editor) => {
    const { signal, redraw } = editor;
    const { suffix, mayAdd } = photos;
    const followed = await followFiles(redraw, signal);
    let record: T;
    let isOpen = false;

    async function toggle({ target }: Event): Promise<void> {
      const { open } = target as HTMLDetailsElement;
      await followed.see(open);
      isOpen = open;
      redraw();
    }

    return (props) => {
      ({ record } = props);
      const files = withRefused(props.files, props.refused);
      followed.are(files);
      return html`<details id="liPhotos${suffix}" @toggle=${toggle}>
        <summary>
          <h2>Files</h2>
          <span class="count">${files.length || nothing}</span>
        </summary>
        <div class="fields">
          ${isOpen ? gallery(suffix, files, followed.shelf) : nothing}
          ${
            mayAdd(props)
              ? html`<button
                  id="btnAddPhoto${suffix}"
                  @click=${tap(() => addPhotos(editor, () => record, photos))}
                >
                  ${icon('camera')}Add Photo
                </button>`
              : nothing
          }
        </div>
      </details>`;
    };
  };
}

/** The button at the top of the screen that adds photos, with their number. */
export function photoButton<T extends Filed, Known extends Files>(
  editor: Editor<T>,
  photos: RecordPhotos<T, Known>,
) {
  const { suffix, mayAdd } = photos;
  const name = suffix.toLowerCase();
  let record: T;
  return (props: SectionProps<T, Known>) => {
    ({ record } = props);
    if (!mayAdd(props)) return nothing;
    const count = props.files.filter(({ isSignature }) => !isSignature).length;
    return html`<button
      id="${name}PhotoBtn"
      @click=${tap(() => addPhotos(editor, () => record, photos))}
    >
      ${icon('camera', 'Add Photo')}<span class="count" id="${name}PhotoCounter"
        >${count || nothing}</span
      >
    </button>`;
  };
}

/** `latest` returns the record as it is now: each saved photo changes it. */
async function addPhotos<T extends Filed, Known>(
  { draftKey, save }: Editor<T>,
  latest: () => T,
  { locate = () => [], toWrite = (upload) => upload }: RecordPhotos<T, Known>,
): Promise<void> {
  await ask('pagePhotoOverlay', {
    draftKey: `${draftKey}_photo`,
    async keep(photo, alongside) {
      const record = latest();
      const { writes, alongside: pending } = await uploadPhotos<T>(record, [photo]);
      const located = photo.position ? locate(record, photo.position) : [];
      await save([...writes.map(toWrite), ...located], [...pending, ...alongside]);
      say('Photo saved');
    },
  });
}
