/** The section for the position of a work order: stamped by the user, or taken from its first photo. */
import { html } from 'lit-html';
import { sayAddress, sayPlace } from '../../../buildings/place.ts';
import { nalert } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { device } from '../../../device/bridge.ts';
import type { Coordinates } from '../../../device/services.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { say } from '../../../kit/news.ts';
import { transition } from '../../../kit/pages.ts';
import { agreeToPosition } from '../../../records/position/agreement.ts';
import { watchPositionError } from '../../../records/position/position.ts';
import { takePosition } from '../../../records/position/stamp.ts';
import type { WorkOrder } from '../../work-order.ts';
import { clearPosition, stampPosition } from '../changes.ts';
import type { Editor, Props } from '../section.ts';

export function geolocation({ save, signal, redraw }: Editor) {
  const positionError = watchPositionError(redraw, signal);

  async function stamp(): Promise<void> {
    const position = await takePosition(signal);
    if (!position) return;
    await save(stampPosition(position));
    say('Position stamped');
  }

  async function clear(): Promise<void> {
    await save(clearPosition());
    say('Position cleared');
  }

  async function showMap({ record: order, building }: Props): Promise<void> {
    if (!(await agreeToPosition())) return;
    await transition('pageBrowseMap', {
      header: `${order.buildingName}\n${sayPlace(order)}`,
      address: sayAddress(building),
      position: positionOf(order),
    });
  }

  async function navigate(order: WorkOrder): Promise<void> {
    if (!(await agreeToPosition())) return;
    const position = positionOf(order);
    if (position) await device.links.navigate(position);
    else await nalert(STRINGS.NO_GEO_RECORD);
  }

  return (props: Props) => {
    const { record: order } = props;
    const position = positionOf(order);
    const error = positionError();
    const where = position
      ? `Latitude: ${position.latitude}\nLongitude: ${position.longitude}`
      : STRINGS.NO_GEO_RECORD;
    return html`<details id="liGeolocationWOEdit">
      <summary><h2>Geolocation</h2></summary>
      <div class="fields">
        <p
          class="lines"
          id="txtGeoStampWOEdit"
          .textContent=${error ? `${error}\n${where}` : where}
        ></p>
        <div class="pair">
          <button id="btnStampGeolocationWOEdit" ?disabled=${error !== ''} @click=${tap(stamp)}>
            Stamp Geolocation
          </button>
          <button id="btnClearGeolocationWOEdit" ?disabled=${!position} @click=${tap(clear)}>
            Clear
          </button>
          <button id="btnShowMap" @click=${tap(() => showMap(props))}>Show Map</button>
          <button id="btnLaunchMaps" @click=${tap(() => navigate(order))}>Start Navigation</button>
        </div>
      </div>
    </details>`;
  };
}

/** The position that the user has stamped, or else that of the first photo. */
function positionOf(order: WorkOrder): Coordinates | undefined {
  const { explLatitude, explLongetude, implLatitude, implLongetude } = order;
  const [latitude, longitude] = explLatitude
    ? [explLatitude, explLongetude]
    : [implLatitude, implLongetude];
  return latitude ? { latitude: Number(latitude), longitude: Number(longitude) } : undefined;
}
