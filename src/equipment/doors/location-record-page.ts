/** The page of a location whose code was scanned, with what can be done there. */
import { html, nothing, render } from 'lit-html';
import { getBuilding } from '../../buildings/buildings.ts';
import { locate } from '../../buildings/locations/locations.ts';
import type { LocationCode } from '../../buildings/locations/location-codes.ts';
import { getPMO, mayCreateWorkOrders } from '../../core/session/session.ts';
import { agreesToLose } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { sayDay } from '../../core/text/dates.ts';
import { getDOM, tap } from '../../kit/controls/binding.ts';
import { protectOnlineLink } from '../../kit/controls/online-links.ts';
import { say } from '../../kit/news.ts';
import type { Visit } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import { createWorkOrder } from '../../records/new-work-order.ts';
import { moduleLink } from '../../records/module-links.ts';
import { removeCode } from './changes.ts';
import markup from './location-record-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageLocationRecord: LocationCode;
  }
}

export async function pageLocationRecordShown({
  args: entry,
  leave,
  signal,
}: Visit<'pageLocationRecord'>): Promise<void> {
  const [content, actions] = [getDOM('locationRecord'), getDOM('locationRecordActions')];
  const { canAssignQRcodesToSpaces, vendorEmployee, ...session } = getPMO();
  const building = await getBuilding(entry.buildingId);
  if (signal.aborted) return;
  const { floor, suite, place } = locate(building, entry);
  const openWorkOrders = vendorEmployee ? undefined : moduleLink('workOrdersOf');

  async function remove(): Promise<void> {
    if (!(await agreesToLose(STRINGS.WOULD_YOU_DELETE_CODE))) return;
    await removeCode(entry);
    say(STRINGS.CODE_DELETED_CONFIRMATION);
    await leave();
  }

  const create = () =>
    createWorkOrder({
      opener: { module: 'equipment', id: entry.qrCode },
      buildingId: entry.buildingId,
      ...(floor &&
        suite && {
          suite: {
            id: suite.id,
            name: `${floor.name},${suite.name}`,
            inOfficeLocations: place ? [place] : suite.inOfficeLocations,
          },
        }),
      ...(floor && { floor: floor.name }),
      ...(place && { location: place.name }),
    });

  render(
    html`<div class="card fields">
      <dl class="facts">
        ${fact(
          `${session.referToBuildingAs.toUpperCase()} NAME`,
          building?.buildingName,
          'buildingNameLocationRecord',
        )}
        ${fact(session.referToFloorAs.toUpperCase(), floor?.name, 'floorLocationRecord')}
        ${fact(STRINGS.SUITE, suite?.name, 'suiteLocationRecord')}
        ${fact('IN-OFFICE LOCATION', place?.name, 'inOfficeLocationRecord')}
        ${fact('QR CODE', entry.qrCode, 'qrCodeNumberLocationRecord')}
      </dl>
      <p id="dateQrCodeAddedLocationRecord">
        Added by: ${entry.fName} ${entry.lName} on ${sayDay(entry.dateAdded)}
      </p>
      ${
        openWorkOrders
          ? html`<button
              id="btnReviewWorkOrdersByLocationRecord"
              @click=${tap(() => protectOnlineLink(() => openWorkOrders(entry)))}
            >
              Review location's work orders
            </button>`
          : nothing
      }
      ${
        canAssignQRcodesToSpaces
          ? html`<button id="btnDeleteCodeLocationRecord" class="danger" @click=${tap(remove)}>
              Delete Code
            </button>`
          : nothing
      }
    </div>`,
    content,
  );
  render(
    mayCreateWorkOrders()
      ? html`<button id="btnAddWorkOrderFromLocationRecord" class="main" @click=${tap(create)}>
          Create work order for this location
        </button>`
      : nothing,
    actions,
  );
}
