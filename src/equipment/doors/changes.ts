/** Ties a code to a floor, a suite or a place within one, or lets it stand for nothing again. */
import { isSameLocation, type Location } from '../../buildings/locations/locations.ts';
import { locationCodes, type LocationCode } from '../../buildings/locations/location-codes.ts';
import { makeCall } from '../../core/queue/queue.ts';
import { getPropsReq } from '../../core/queue/write.ts';
import type { ChangeParameters, FormValues } from '../../core/queue/write.ts';
import { getPMO } from '../../core/session/session.ts';
import type { StoreOps } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDate } from '../../core/text/dates.ts';

/** A location is as exact as it says; the server has an action and a name of the id for each. */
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

/** The codes that a location has now, as a rule one. */
export async function codesOf(location: Location): Promise<readonly string[]> {
  const all = [...(await locationCodes.all()).values()];
  return all.filter((one) => isSameLocation(one, location)).map(({ qrCode }) => qrCode);
}

/** `entered` is the place in words. */
export async function tieCode(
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
  const steps: StoreOps = [
    ...(await codesOf(place)).map(locationCodes.remove),
    locationCodes.put(entry),
  ];
  await makeCall(write({ qr_code: code, fsbmt, [id]: idOf(place) }, code, formValues), steps);
}

export async function untieCode(entry: LocationCode): Promise<void> {
  const { qrCode } = entry;
  const parameters = { fsbmt: 'removeQrCode', qrcodes: qrCode, object_id: idOf(entry) } as const;
  await makeCall(write(parameters, qrCode), (await codesOf(entry)).map(locationCodes.remove));
}
