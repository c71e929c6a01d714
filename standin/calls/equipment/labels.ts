/** The codes on doors and machines: lists them, and saves which ones a phone has added or removed. */
import { nextCode } from '../../data/data.ts';
import type { Building, DoorLabel } from '../../data/records.ts';
import { buildingsOf } from '../buildings.ts';
import { askedEquipment, visibleEquipment } from './equipment.ts';
import { refuse, type Asked, type Route } from '../route.ts';
import { sentId, sentTime } from '../wire.ts';

/**
 * Lists and changes the codes on equipment and on doors, which are stored in two ways. Codes of
 * equipment sit on the record itself, while door labels share one list, each with the ids of its
 * building, floor, suite and room. Changes come in through changeCodes, which picks the action by
 * the fsbmt parameter. A door change also gives the building a new code, because the building's
 * record carries the labels of its places.
 */
export const listEquipmentCodes: Route = (asked) => ({
  qrData: visibleEquipment(asked).flatMap(({ id, building, codes }) =>
    codes.map(({ code }) => ({
      qrCode: code,
      equipmentId: sentId(id),
      buildingId: sentId(building.id),
    })),
  ),
});

export const listDoorLabels: Route = ({ data, user }) => {
  const visible = new Set(buildingsOf(data, user).map(({ id }) => id));
  // The first and last name are the first two words of the stored name, so a third word is
  // dropped. Labels on a floor or suite send empty texts for the levels below.
  return {
    qrData: data.doorLabels
      .filter(({ buildingId }) => visible.has(buildingId))
      .map(({ code, buildingId, floorId, suiteId, roomId, by, at }) => ({
        qrCode: code,
        buildingId: sentId(buildingId),
        floorId,
        suiteId: suiteId ?? '',
        inOficeLocationId: roomId ?? '',
        fName: by.split(' ')[0],
        lName: by.split(' ')[1],
        dateAdded: sentTime(at),
      })),
  };
};

const put: Route = (asked) => {
  const equipment = askedEquipment(asked);
  if (!equipment) return refuse('This equipment does not exist.');
  const code = asked.parameters.get('qr_code') ?? '';
  // The new code goes to the end of a new array, and the codes already there stay.
  equipment.codes = [...equipment.codes, { code, by: asked.user.party.name, at: asked.at }];
  return {};
};

const takeDown: Route = (asked) => {
  const equipment = askedEquipment(asked);
  if (!equipment) return refuse('This equipment does not exist.');
  // Several codes can be removed at once: "A1,B2" takes off both. Without the parameter nothing is
  // removed, and codes that are not on the equipment are passed over.
  const codes = asked.parameters.get('qrcodes')?.split(',') ?? [];
  equipment.codes = equipment.codes.filter(({ code }) => !codes.includes(code));
  return {};
};

type Door = Pick<DoorLabel, 'buildingId' | 'floorId' | 'suiteId' | 'roomId'>;

/** Every place that can have a label, by its own id. */
function* doorsOf({ id: buildingId, floors, suites }: Building): Generator<[number, Door]> {
  for (const { id: floorId, name } of floors) {
    yield [floorId, { buildingId, floorId, suiteId: undefined, roomId: undefined }];
    // Suites are matched to the floor by name, so one whose floor name is unknown is not offered
    // as a place for a label.
    for (const { id: suiteId, inOfficeLocations } of suites.filter(({ floor }) => floor === name)) {
      yield [suiteId, { buildingId, floorId, suiteId, roomId: undefined }];
      for (const { id: roomId } of inOfficeLocations) {
        yield [roomId, { buildingId, floorId, suiteId, roomId }];
      }
    }
  }
}

/**
 * The most exact id stands for the place: a room's label also has a suite and a floor, but counts
 * only for the room. The building record files labels by the same rule.
 */
const idOf = ({ floorId, suiteId, roomId }: Door) => roomId ?? suiteId ?? floorId;

/**
 * Makes one route per kind of place; they differ only in the parameter that holds the place's id.
 * For a suite this is id_site, which elsewhere holds the id of a building.
 */
const putOnDoor =
  (name: string): Route =>
  (asked) => {
    const { data, user, parameters, at } = asked;
    const id = Number(parameters.get(name));
    // Only buildings the user may enter are searched, so a place in another building is refused
    // like one that does not exist.
    for (const building of buildingsOf(data, user)) {
      const door = new Map(doorsOf(building)).get(id);
      if (!door) continue;
      const label = { ...door, code: parameters.get('qr_code') ?? '', by: user.party.name, at };
      // Any label already on this place is dropped before the new one is added, which keeps one
      // label per place.
      data.doorLabels = [...data.doorLabels.filter((other) => idOf(other) !== id), label];
      // The changed code shows in the list of building changes, so the new label can be noticed
      // there.
      building.code = nextCode(data);
      return {};
    }
    return refuse('There is no such place.');
  };

/**
 * Removing a label that is already gone succeeds without giving the building a new code.
 */
const takeOffDoor: Route = ({ data, parameters }: Asked) => {
  const id = Number(parameters.get('object_id'));
  const label = data.doorLabels.find((one) => idOf(one) === id);
  if (label) {
    data.doorLabels = data.doorLabels.filter((one) => one !== label);
    data.buildings.get(label.buildingId)!.code = nextCode(data);
  }
  return {};
};

const ACTIONS: ReadonlyMap<string, Route> = new Map(
  Object.entries({
    addQrCode: put,
    deleteQrCodes: takeDown,
    addFloorQrCode: putOnDoor('loc_id'),
    addSuiteQrCode: putOnDoor('id_site'),
    addInOfficeLocationQrCode: putOnDoor('moid'),
    removeQrCode: takeOffDoor,
  }),
);

export const changeCodes: Route = (asked) =>
  ACTIONS.get(asked.parameters.get('fsbmt') ?? '')?.(asked) ??
  refuse('This change can not be made.');
