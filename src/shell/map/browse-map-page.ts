/** Where a record is, and where the user is: on a map, and always in words. */
import { html, render } from 'lit-html';
import { onOnline } from '../../core/requests/online.ts';
import { config } from '../../core/session/config.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Coordinates } from '../../device/services.ts';
import { getDOM, show } from '../../kit/controls/binding.ts';
import type { Visit } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import { followPosition, lastPosition, positionError } from '../../records/position/position.ts';
import markup from './browse-map-page.html?raw';
import { mapView, type Marker } from './map-view.ts';
import './browse-map-page.css';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageBrowseMap: {
      /** The text beside the record's marker. */
      readonly header: string;
      /** The address of the record's building; '' if the device doesn't have it. */
      readonly address: string;
      /** Undefined if the record has none: then the map shows only the user's position. */
      readonly position: Coordinates | undefined;
    };
  }
}

export function pageBrowseMapShown({ args, signal }: Visit<'pageBrowseMap'>): void {
  const { header, address, position } = args;
  const [canvas, words] = [getDOM('map_canvas'), getDOM('mapWords')];
  const tiles = config().mapTiles;
  const map = tiles ? mapView(canvas, tiles) : undefined;
  show(canvas, map !== undefined);
  const record: Marker[] = position ? [{ id: 'mapRecord', at: position, title: header }] : [];

  let isFitted = false;
  function draw(now: Coordinates | undefined): void {
    const device = now && { id: 'mapDevice', at: now, title: 'Current location' };
    map?.mark(device ? [...record, device] : record);
    // Once both positions are known, only the user moves the map.
    if (!isFitted) map?.fit();
    isFitted ||= now !== undefined;
    render(
      html`<dl class="facts">
        ${fact('Address', address)}
        ${fact(header.replace('\n', ', '), position ? say(position) : STRINGS.NO_GEO_RECORD)}
        ${fact('Current location', now ? say(now) : positionError())}
      </dl>`,
      words,
    );
  }
  draw(lastPosition());
  followPosition(draw, signal);
  onOnline((online) => {
    // Without a network the loaded part of the map stays.
    if (online) map?.reload();
    draw(lastPosition());
  }, signal);
  const resized = new ResizeObserver(() => map?.draw());
  resized.observe(canvas);
  signal.addEventListener('abort', () => resized.disconnect());
}

const say = ({ latitude, longitude }: Coordinates) =>
  `latitude: ${latitude}\nlongitude: ${longitude}`;
