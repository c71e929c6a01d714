/** Scans the code on a door as an answer. It has to belong to what is being inspected. */
import { getBuilding } from '../../buildings/buildings.ts';
import { locationCodes, type LocationCode } from '../../buildings/locations/location-codes.ts';
import { locate } from '../../buildings/locations/locations.ts';
import { getTenants } from '../../buildings/tenants.ts';
import { hasCallsInstant } from '../../core/queue/queue.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { nalert } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import type { Answer } from '../../forms/question.ts';
import { sayNotDone, sayWhile } from '../../kit/news.ts';
import { seeThrough } from '../../kit/turns.ts';
import { quietly } from '../../sync/engine/failure.ts';
import { renewList } from '../../sync/engine/fresh.ts';
import type { Inspection } from '../inspection.ts';
import type { AskedSection } from './sections.ts';

/** The names of the code's building, floor, suite and place; undefined if no valid code was scanned. */
export async function scanPlace(
  inspection: Inspection,
  section: AskedSection,
): Promise<Answer | undefined> {
  const code = await device.scanner.scan();
  if (!code) return undefined;
  const { result: place, hasTurned } = await seeThrough(find(code));
  if (!place || !(await isInspected(place, inspection, section))) {
    const why = place
      ? STRINGS.QR_CODE_IS_NOT_ASSOCIATED_WITH_LOCATION_UNDER_CURRENT_INSPECTION
      : STRINGS.QR_CODE_IS_NOT_ASSOCIATED_WITH_ANY_LOCATION;
    // Who has gone on working isn't interrupted.
    if (hasTurned) sayNotDone(`Not answered: code ${code} does not fit`);
    else await nalert(why);
    return undefined;
  }
  const building = await getBuilding(place.buildingId);
  const { floor, suite, place: within } = locate(building, place);
  const names = [
    building?.buildingName ?? inspection.buildingName,
    floor?.name,
    suite?.name,
    within?.name,
  ];
  return names.filter((name) => name !== undefined);
}

const find = async (code: string) =>
  (await locationCodes.find(code)) ?? sayWhile('Looking for the code', findOnServer(code));

/** The code may be newer than the device's list of codes. */
async function findOnServer(code: string): Promise<LocationCode | undefined> {
  if (!(await getIsOnline()) || (await hasCallsInstant())) return undefined;
  const read = renewList(locationCodes.key, (run) => locationCodes.load(run), { isAskedFor: true });
  await quietly(read);
  return locationCodes.find(code);
}

async function isInspected(
  place: LocationCode,
  { isDynamicInspection, isTenantInspection, buildingId, tenantId }: Inspection,
  { asked }: AskedSection,
): Promise<boolean> {
  const suiteId = isDynamicInspection && asked[0]?.question.suiteId;
  if (suiteId) return place.suiteId === suiteId;
  if (place.buildingId !== buildingId) return false;
  if (!isTenantInspection) return true;
  const tenant = (await getTenants(buildingId))?.find(({ id }) => id === tenantId);
  return tenant?.suites.some(({ id }) => id === place.suiteId) ?? false;
}
