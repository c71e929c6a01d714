/** The list of a record's files, each with its thumbnail, name and state. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { readSettings } from '../../core/session/settings.ts';
import { formatDt } from '../../core/text/dates.ts';
import { tap } from '../../kit/controls/binding.ts';
import { icon } from '../../kit/views/icons.ts';
import { badge, REFUSED, WAITING, type Badge } from '../../kit/views/rows.ts';
import { showChange } from '../../records/refused-rows.ts';
import { captionOf, thumbnail, usualPaths, usualSize, type Attachment } from '../attachment.ts';
import { getThumbnail, isComing, keptOf, type Kept } from '../files/server-files.ts';
import type { RecordFile } from '../pending-photos.ts';
import { openFile } from './open-file.ts';
import { showFile } from './show-file.ts';
import './gallery.css';

/** Which files are on the device, and whether the user has chosen to see photos in full size. */
export interface Shelf {
  readonly kept: Kept;
  readonly isHighRes: boolean;
}

/** Looks up these files on the device. */
export async function shelfFor(files: readonly Attachment[]): Promise<Shelf> {
  const isHighRes = (await readSettings()).chkHighRes === 'true';
  return { kept: await keptOf(files.flatMap((file) => usualPaths(file, isHighRes))), isHighRes };
}

/** The suffix is the end of the elements' ids: `WO`. */
export function gallery(
  suffix: string,
  files: readonly RecordFile[],
  shelf: Shelf,
): TemplateResult {
  if (files.length === 0) return html`<p id="tblPhotos${suffix}">NO FILES</p>`;
  return html`<ul class="rows files" id="tblPhotos${suffix}">
    ${repeat(
      files,
      (file, index) => file.uniqueDocumentId || file.link || index,
      (file, index) => html`<li>${row(file, `${index}_${suffix}`, shelf)}</li>`,
    )}
  </ul>`;
}

function row(file: RecordFile, id: string, shelf: Shelf): TemplateResult {
  const content = html`${picture(file, id, shelf)}
    <span class="row-what">
      <span class="row-title" id="photoNotes_${id}">${captionOf(file)}</span>
      <span>${formatDt(file.dateAdded)}</span>
      ${stateOf(file, shelf).map(badge)}
    </span>`;
  if (isDrawn(file)) return html`<div class="row" id="lnkTr_${id}">${content}</div>`;
  return html`<button
    class="row more"
    id="lnkTr_${id}"
    @click=${tap(() => (file.refused ? showChange(file.refused) : openFile(file)))}
  >
    ${content}
  </button>`;
}

/** The picture of a signature is part of the record, so there is no file to open. */
const isDrawn = ({ isSignature, isPhoto }: RecordFile) => isSignature && !isPhoto;

function picture(file: RecordFile, id: string, { kept, isHighRes }: Shelf): TemplateResult {
  if (isDrawn(file)) {
    const [type = '', data = ''] = file.datapair;
    return html`<img class="signature" id="lnkPhoto_${id}" src="data:${type},${data}" alt="" />`;
  }
  const small = thumbnail(file, isHighRes);
  const path = kept.has(small) ? small : usualSize(file, isHighRes);
  return html`<span class="thumb" id="lnkPhoto_${id}">
    ${icon(file.isPhoto ? 'photo' : 'document')}
    ${
      file.isPhoto
        ? html`<img
            alt=""
            ${showFile(kept.has(path) ? path : small, kept.has(path), getThumbnail)}
          />`
        : nothing
    }
  </span>`;
}

function stateOf(file: RecordFile, { kept, isHighRes }: Shelf): Badge[] {
  if (file.refused) return [REFUSED];
  if (file.isWaiting) return [WAITING];
  const path = usualSize(file, isHighRes);
  if (isDrawn(file) || kept.has(path)) return [];
  return [{ label: isComing(path) ? 'Downloading...' : 'Download Pending...', icon: 'download' }];
}
