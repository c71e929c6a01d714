/**
 * A location in a building: a floor, a suite on it, a place within that suite. Each may have a code on its
 * door.
 */
import type { Named } from '../../core/text/decode.ts';
import type { Building, Floor, Suite } from '../building.ts';

/** The ids; '' for parts that are not named. The odd spelling is the server's. */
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
