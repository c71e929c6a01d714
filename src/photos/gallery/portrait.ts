/** The photo of a person beside their name, if there is one. */
import { html, nothing } from 'lit-html';
import { withCode } from '../attachment.ts';
import { showFile } from './show-file.ts';
import './gallery.css';

interface Portrayed {
  /** At the server, '' for none. */
  readonly photoUrl: string;
  /** The change code of the photo. */
  readonly photoUrlFcode: string;
}

export function portrait({ photoUrl, photoUrlFcode }: Portrayed, id: string) {
  if (!photoUrl) return nothing;
  return html`<img
    class="portrait"
    id=${id}
    alt=""
    ${showFile(withCode(photoUrl, photoUrlFcode))}
  />`;
}
