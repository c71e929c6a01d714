/** The section for the position of a new work order: stamped by the user, or taken from a photo. */
import { html } from 'lit-html';
import { tap } from '../../kit/controls/binding.ts';
import { watchPositionError } from '../../records/position/position.ts';
import { takePosition } from '../../records/position/stamp.ts';
import type { Entered } from './entered.ts';

export function positionSection(
  entered: () => Entered,
  enter: (fields: Partial<Entered>) => unknown,
  redraw: () => void,
  signal: AbortSignal,
) {
  const positionError = watchPositionError(redraw, signal);

  async function stamp(): Promise<void> {
    const position = await takePosition(signal);
    if (position) await enter({ position });
  }

  function clear() {
    const photos = entered().photos.map((photo) => ({ ...photo, position: undefined }));
    return enter({ position: null, photos });
  }

  return () => {
    const { position, photos } = entered();
    const error = positionError();
    const known = position ?? photos.find((photo) => photo.position)?.position;
    const where = known && `Latitude: ${known.latitude}\nLongitude: ${known.longitude}`;
    return html`<details id="liGeolocationWOCreate">
      <summary><h2>Geolocation</h2></summary>
      <div class="fields">
        <p
          class="lines"
          id="txtGeoStampWOCreate"
          .textContent=${[error, where ?? (error ? '' : 'No Data')].filter(Boolean).join('\n')}
        ></p>
        <div class="pair">
          <button id="btnStampGeolocationWOCreate" ?disabled=${error !== ''} @click=${tap(stamp)}>
            Stamp Geolocation
          </button>
          <button id="btnClearGeolocationWOCreate" ?disabled=${!known} @click=${tap(clear)}>
            Clear
          </button>
        </div>
      </div>
    </details>`;
  };
}
