/** Rules for new work orders that some buildings have: each holds in one of twelve. */
import { FIRST_BUILDING, ROOM_FOR_IDS } from './buildings.ts';
import type { Building, Tenant } from './records.ts';

const placeOf = ({ id }: Pick<Building, 'id'>) => (id - FIRST_BUILDING) % 12;

export function rulesOf(building: Building) {
  const place = placeOf(building);
  return {
    isStrictLocation: place === 2,
    /** If not, people type the floor. */
    showSuites: place !== 5,
    /** If not, every request comes from a tenant. */
    showSelfReportedWO: place !== 8,
    /** If so, the office assigns the work. */
    noMobileAutoAssign: place === 11,
  };
}

/** The first tenant of each first building has rooms in the next one, too. */
export function tenantFromNextDoor(
  building: Building,
  buildings: ReadonlyMap<number, Building>,
): Tenant | undefined {
  return placeOf(building) === 1 ? buildings.get(building.id - 1)?.tenants[0] : undefined;
}

/** The other buildings of a tenant. */
export function otherBuildingsOf({ id }: Tenant, { tenants, ...home }: Building): number[] {
  return placeOf(home) === 0 && tenants[0]?.id === id ? [home.id + 1] : [];
}

/** Finds a tenant in any building. */
export function findTenant(
  buildings: ReadonlyMap<number, Building>,
  id: number,
): Tenant | undefined {
  const home = buildings.get(Math.floor(id / ROOM_FOR_IDS));
  return home?.tenants.find((tenant) => tenant.id === id);
}
