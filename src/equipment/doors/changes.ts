/** Assigns a code to a floor, a suite or a place within one, or removes it from there. */
import { isSameLocation, type Location } from '../../buildings/locations/locations.ts';
import { locationCodes, type LocationCode } from '../../buildings/locations/location-codes.ts';
import { makeCall } from '../../core/queue/queue.ts';
import { getPropsReq } from '../../core/queue/write.ts';
import type { ChangeParameters, FormValues } from '../../core/queue/write.ts';
import { getPMO } from '../../core/session/session.ts';
import type { StoreOps } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDate } from '../../core/text/dates.ts';

/** How exact a location is. For each level the server has an action of its own, and a name for the id. */
const LEVELS = {
  place: { word: 'in-office location', fsbmt: 'addInOfficeLocationQrCode', id: 'moid' },
  suite: { word: 'suite', fsbmt: 'addSuiteQrCode', id: 'id_site' },
  floor: { word: 'floor', fsbmt: 'addFloorQrCode', id: 'loc_id' },
} as const;
export type Level = keyof typeof LEVELS;

function levelOf({ suiteId, inOficeLocationId }: Location): Level {
  return inOficeLocationId ? 'place' : suiteId ? 'suite' : 'floor';
}

export const wordFor = (level: Level) => LEVELS[level].word;

const idOf = ({ floorId, suiteId, inOficeLocationId }: Location) =>
  inOficeLocationId || suiteId || floorId;

const write = (parameters: ChangeParameters, code: string, place: FormValues = []) =>
  getPropsReq(
    { subTT: 'UpdateQRCode', ...parameters, tz: Date.now() },
    {
      module_name: 'pms',
      recordKey: `code_${getPMO().id}_${code}`,
      touches: `code ${code}`,
      formValues: [[STRINGS.CODE, code], ...place],
    },
  );

/** The codes of a location, usually one. */
export async function codesOf(location: Location): Promise<readonly string[]> {
  const all = [...(await locationCodes.all()).values()];
  return all.filter((one) => isSameLocation(one, location)).map(({ qrCode }) => qrCode);
}

/** `formValues` are the names of the place, as the user has chosen them. */
export async function assignCode(
  code: string,
  buildingId: string,
  place: Location,
  formValues: FormValues,
): Promise<void> {
  const { fsbmt, id } = LEVELS[levelOf(place)];
  const [fName = '', lName = ''] = getPMO().username.split(' ');
  const { floorId, suiteId, inOficeLocationId } = place;
  const entry: LocationCode = {
    qrCode: code,
    buildingId,
    floorId,
    suiteId,
    inOficeLocationId,
    fName,
    lName,
    dateAdded: formatDate(new Date()),
  };
  const ops: StoreOps = [
    ...(await codesOf(place)).map(locationCodes.remove),
    locationCodes.put(entry),
  ];
  await makeCall(write({ qr_code: code, fsbmt, [id]: idOf(place) }, code, formValues), ops);
}

export async function removeCode(entry: LocationCode): Promise<void> {
  const { qrCode } = entry;
  const parameters = { fsbmt: 'removeQrCode', qrcodes: qrCode, object_id: idOf(entry) } as const;
  await makeCall(write(parameters, qrCode), (await codesOf(entry)).map(locationCodes.remove));
}
