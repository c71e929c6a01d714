/** The codes that hang on doors: of a few places in each building. */
import type { Building, DoorLabel } from '../records.ts';

const DAY = 24 * 60 * 60 * 1000;

export function labelDoors(building: Building, now: number): DoorLabel[] {
  // Common areas have no rooms, so the first suite with any is an office, occupied or vacant.
  const office = building.suites.find(({ inOfficeLocations }) => inOfficeLocations.length > 0);
  const places = [
    { name: 'LOBBY', suite: building.suites[0], roomId: undefined },
    { name: 'OFFICE', suite: office, roomId: office?.inOfficeLocations[0]?.id },
  ];
  // A place whose suite or floor can't be found gets no label, so a building has two at most, such
  // as DOOR-1201-LOBBY. The lobby's has no room.
  return places.flatMap(({ name, suite, roomId }) => {
    const floor = building.floors.find((one) => one.name === suite?.floor);
    if (!suite || !floor) return [];
    const label = { code: `DOOR-${building.id}-${name}`, by: 'Diane Whitaker', at: now - 90 * DAY };
    return { ...label, buildingId: building.id, floorId: floor.id, suiteId: suite.id, roomId };
  });
}
