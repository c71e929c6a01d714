/** Makes buildings with their floors, suites, rooms, tenants and the tenants' people. */
import { LABOR_RATES, MATERIALS } from './charges.ts';
import { LOCATIONS } from './workorders/issue-types.ts';
import { BUILDING_NAMES, CITIES, COMPANY_KINDS, LAST_NAMES, STREETS } from './names.ts';
import { makePerson } from './people.ts';
import type { Random } from './random.ts';
import type { Building, Suite, Tenant } from './records.ts';

/**
 * The ids of buildings count up from here. The distance from it picks a building's name, and its
 * remainder by 3 decides in mayEnter which buildings a vendor's people see.
 */
export const FIRST_BUILDING = 1201;

const SUITES_PER_FLOOR = 4;
const COMMON = '-- Building Areas --';
const OCCUPIED = '-- Occupied Suites --';
const VACANT = '-- Vacant Suites --';
const CATEGORIES = [COMMON, OCCUPIED, VACANT];
const COMMON_AREAS = ['Main Lobby', 'Loading Dock', 'Parking Garage', 'Roof'];

/** Ids of everything in a building start with the building's own. */
export const ROOM_FOR_IDS = 10_000;

/**
 * Added to a tenant's id to make its party id, far above the ids handed out in buildings: tenant
 * 12,010,050 is party 912,010,050.
 */
const FIRST_PARTY = 900_000_000;

/**
 * All draws come from the one random source that is passed in, so adding, dropping or moving a
 * draw changes everything made after it, in later buildings too.
 */
export function makeBuilding(
  id: number,
  tenantCount: number,
  code: number,
  random: Random,
): Building {
  // Building 1201 hands out 12,010,001 and up. Floors, suites, rooms, tenants and contacts share
  // the one counter, so together they must stay below 10,000, or they would run into the ids of
  // the next building.
  let lastId = id * ROOM_FOR_IDS;
  const nextId = () => ++lastId;

  const makeSuite = (floor: string, name: string, category: string): Suite => ({
    id: nextId(),
    floor,
    name,
    category,
    categoryId: CATEGORIES.indexOf(category),
    inOfficeLocations:
      category === COMMON ? [] : LOCATIONS.map((room) => ({ id: nextId(), name: room })),
  });

  // Enough floors that tenants need no more than three of the four rooms on each. With 30 tenants
  // there are at least 30 / 3 = 10 floors; with 8 the quotient is only 3, and the random number
  // decides.
  const floorCount = Math.max(
    random.between(5, 14),
    Math.ceil(tenantCount / (SUITES_PER_FLOOR - 1)),
  );
  const floors = Array.from({ length: floorCount }, (_, index) => ({
    id: nextId(),
    name: String(index + 1),
  }));

  // These come first in the building's suites and are all on floor 1; labelDoors takes the first
  // of them for its lobby.
  const commonAreas = COMMON_AREAS.map((name) => makeSuite('1', name, COMMON));
  // The third room on floor 5 is 520: the floor, the place counted from 0, and a zero.
  const rooms = floors.flatMap(({ name }) =>
    Array.from({ length: SUITES_PER_FLOOR }, (_, index) => ({
      floor: name,
      name: `${name}${index}0`,
    })),
  );
  /** Tenants are spread evenly over the rooms; the rest is to let. */
  const taken = (count: number) => Math.floor((count * tenantCount) / rooms.length);
  // A room is occupied where the running share passes a whole number. With 8 tenants in 20 rooms
  // the share grows by 0.4 a room, so the third, fifth, eighth and tenth are taken, and so on to
  // the twentieth. There are always more rooms than tenants, so no step skips a number and exactly
  // tenantCount rooms are occupied.
  const offices = rooms.map(({ floor, name }, index) =>
    makeSuite(floor, name, taken(index + 1) > taken(index) ? OCCUPIED : VACANT),
  );

  // Each occupied suite gets one tenant of its own, and the tenant's contacts all sit in that same
  // suite object.
  const tenants = offices
    .filter(({ category }) => category === OCCUPIED)
    .map((suite): Tenant => {
      const tenantId = nextId();
      const name = random.chance(0.4)
        ? `${random.pick(LAST_NAMES)} & ${random.pick(LAST_NAMES)} ${random.pick(COMPANY_KINDS)}`
        : `${random.pick(LAST_NAMES)} ${random.pick(COMPANY_KINDS)}`;
      const contacts = Array.from({ length: random.between(1, 3) }, () => ({
        ...makePerson(nextId(), random),
        suite,
      }));
      return {
        id: tenantId,
        partyId: FIRST_PARTY + tenantId,
        name,
        suites: [suite],
        contacts,
        documents: [],
        notes: [],
      };
    });

  const street = `${random.between(10, 980) * 10} ${random.pick(STREETS)}`;
  // Buildings beyond the end of the list of names are called by their street address. The price
  // lists are the same arrays in every building, not copies.
  return {
    id,
    code,
    name: BUILDING_NAMES[id - FIRST_BUILDING] ?? street,
    address: { street, ...random.pick(CITIES) },
    floors,
    suites: [...commonAreas, ...offices],
    tenants,
    laborRates: LABOR_RATES,
    materials: MATERIALS,
  };
}
