/**
 * Where something is in a building: on a floor, in one of its suites, at a place within that. Each of
 * them may have a code of its own on the door.
 */
import type { Step } from '../../core/store/store.ts';
import { decodeJSON } from '../../core/store/stored.ts';
import { id, list, record, type Fields } from '../../core/text/decode.ts';
import type { Building, Floor, Place, Suite } from '../building.ts';
import { getBuildingTag } from '../buildings.ts';

/** Ids, '' from where it is meant no more exactly. The odd spelling is the server's. */
export interface Location {
  readonly floorId: string;
  readonly suiteId: string;
  readonly inOficeLocationId: string;
}

export interface Located {
  readonly floor: Floor | undefined;
  readonly suite: Suite | undefined;
  readonly place: Place | undefined;
}

export function locate(building: Building | undefined, location: Location): Located {
  const floor = building?.allFloors.find((one) => one.id === location.floorId);
  const suite = floor?.suites.find((one) => one.id === location.suiteId);
  const place = suite?.inOfficeLocations.find((one) => one.id === location.inOficeLocationId);
  return { floor, suite, place };
}

export function isSameLocation(one: Location, other: Location): boolean {
  return (
    one.floorId === other.floorId &&
    one.suiteId === other.suiteId &&
    one.inOficeLocationId === other.inOficeLocationId
  );
}

/** The step that notes a location's code, '' for none, in the building as it is stored. */
export function noteCode(buildingId: string, location: Location, code: string): Step {
  const path = [
    ['allFloors', location.floorId],
    ['suites', location.suiteId],
    ['inOfficeLocations', location.inOficeLocationId],
  ].filter(([, node]) => node) as [string, string][];

  function within(node: Fields, [next, ...deeper]: typeof path): Fields {
    if (!next) return { ...node, qr: code };
    const [name, wanted] = next;
    const nodes = list(node[name], record);
    return nodes.some((one) => id(one['id']) === wanted)
      ? {
          ...node,
          [name]: nodes.map((one) => (id(one['id']) === wanted ? within(one, deeper) : one)),
        }
      : node;
  }

  return [
    getBuildingTag(buildingId),
    (stored) => {
      const reply = record(decodeJSON(stored));
      const buildings = list(reply['data'], record);
      if (buildings.length === 0) return stored;
      return JSON.stringify({ ...reply, data: buildings.map((one) => within(one, path)) });
    },
  ];
}
