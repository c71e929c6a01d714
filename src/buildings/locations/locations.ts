/**
 * Where something is in a building: on a floor, in one of its suites, at a place within that. Each of
 * them may have a code of its own on the door.
 */
import type { Named } from '../../core/text/decode.ts';
import type { Building, Floor, Suite } from '../building.ts';

/** Ids, '' from where it is meant no more exactly. The odd spelling is the server's. */
export interface Location {
  readonly floorId: string;
  readonly suiteId: string;
  readonly inOficeLocationId: string;
}

interface Located {
  readonly floor: Floor | undefined;
  readonly suite: Suite | undefined;
  readonly place: Named | undefined;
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
