/** By what the server picks work orders: the fields above the list, and the request that they make. */
import type { Building } from '../../../buildings/building.ts';
import { getAllTenants } from '../../../buildings/tenants.ts';
import { getBuilding, getPartialBuildingList, type Summary } from '../../../buildings/buildings.ts';
import {
  getWorkOrdersByAssignee,
  getWorkOrdersByBuilding,
  getWorkOrdersByIssueType,
  getWorkOrdersByTenant,
  type RequestProps,
} from '../../../core/requests/builders.ts';
import type { Session } from '../../../core/session/session.ts';
import { byName } from '../../../core/text/by-name.ts';
import type { Named } from '../../../core/text/decode.ts';

/** Ids; '0' for all. */
export const ALL = {
  building: '0',
  tenant: '0',
  issueType: '0',
  assignee: '0',
  floor: '0',
  suite: '0',
  location: '0',
};
export type Chosen = Readonly<typeof ALL>;

export interface Filter {
  readonly name: Exclude<keyof Chosen, 'building'>;
  /** Of its element. */
  readonly id: string;
  readonly label: string;
  /** The first stands for all. */
  readonly rows: readonly FilterRow[];
}

interface FilterRow extends Named {
  readonly category?: string;
}

/** The filters of a list, once what they offer in a building ('0' for all) has been read. */
type ReadFilters = (
  building: string,
  session: Session,
) => Promise<(chosen: Chosen) => readonly Filter[]>;

interface PickedList {
  readonly title: (session: Session) => string;
  readonly read: ReadFilters;
}

export type PickedName = 'byTenant' | 'byLocation' | 'byIssueType' | 'byAssignee';

export const PICKED: Readonly<Record<PickedName, PickedList>> = {
  byTenant: {
    title: ({ referToTenantAs }) => `WO by ${referToTenantAs}`,
    async read(building, { referToTenantAs: label, referToTenantAsPlural: plural }) {
      const [tenants, names] = await Promise.all([
        getAllTenants(),
        getPartialBuildingList('names'),
      ]);
      const rows = [all(plural), ...sortedIn(building, tenants, names)];
      return () => [{ name: 'tenant', id: 'ddFilterTenant', label, rows }];
    },
  },
  byLocation: {
    title: () => 'WO by Location',
    async read(building) {
      const record = await getBuilding(building);
      return (chosen) => (record ? places(record, chosen) : []);
    },
  },
  byIssueType: {
    title: () => 'WO by Issue',
    async read(building) {
      const rows = [
        all('Issue Types'),
        ...issueTypesOf(only(building, await getPartialBuildingList('issueTypes'))),
      ];
      return () => [{ name: 'issueType', id: 'ddFilterIssueType', label: 'Issue Type', rows }];
    },
  },
  byAssignee: {
    title: () => 'WO by Assignee',
    async read(building) {
      const buildings = only(building, await getPartialBuildingList('assignees'));
      const people = uniqueById(buildings.flatMap(({ assignees }) => assignees));
      const rows = [all('Assignees'), ...people.filter(({ id }) => id !== '0')];
      return () => [{ name: 'assignee', id: 'ddFilterAssignee', label: 'Assignee', rows }];
    },
  },
};

const all = (what: string) => ({ id: '0', name: `-- All ${what} --` });

const only = <T extends Summary<'names'>>(building: string, buildings: readonly T[]) =>
  buildings.filter(({ buildingId }) => building === '0' || buildingId === building);

const uniqueById = <T extends Named>(rows: readonly T[]): readonly T[] =>
  [...new Map(rows.toReversed().map((row) => [row.id, row])).values()].toReversed();

/** Thousands of names are sorted once, until they change. */
const sorted = new WeakMap<object, readonly Named[]>();
const sortedIn: typeof tenantsIn = (building, tenants, buildings) => {
  if (building !== '0') return tenantsIn(building, tenants, buildings);
  const rows = sorted.get(tenants) ?? tenantsIn(building, tenants, buildings);
  sorted.set(tenants, rows);
  return rows;
};

/** Those that share a name are told apart by their building. */
export function tenantsIn(
  building: string,
  tenants: Readonly<Record<string, readonly Named[]>>,
  buildings: readonly Summary<'names'>[],
): readonly Named[] {
  const found = new Map<string, Named & { readonly at: string }>();
  const places = new Map<string, number>();
  for (const { buildingId, buildingName } of only(building, buildings)) {
    for (const { id, name } of tenants[buildingId] ?? []) {
      if (found.has(id)) continue;
      found.set(id, { id, name, at: buildingName });
      places.set(name, (places.get(name) ?? 0) + 1);
    }
  }
  return [...found.values()]
    .map(({ id, name, at }) => ({ id, name: places.get(name)! > 1 ? `${name}, ${at}` : name }))
    .toSorted(byName);
}

/** Each once under its category, which can be chosen as a whole. */
export function issueTypesOf(buildings: readonly Summary<'issueTypes'>[]): readonly FilterRow[] {
  const types = new Map<string, FilterRow>();
  for (const { name, category } of buildings.flatMap(({ issueTypes }) => issueTypes)) {
    const whole = `-- ${category} --`;
    if (category) types.set(category, { id: whole, name: whole, category });
    types.set(`${category}\n${name}`, { id: `${category}\n${name}`, name, category });
  }
  return [...types]
    .toSorted(([one], [other]) => byName({ name: one }, { name: other }))
    .map(([, row]) => row);
}

/** A floor leads to its suites, a suite to its places. */
function places({ allFloors }: Building, { floor, suite }: Chosen): readonly Filter[] {
  const suites = allFloors.find(({ id }) => id === floor)?.suites;
  const locations = suites?.find(({ id }) => id === suite)?.inOfficeLocations;
  const offer = (rows: readonly Named[], what: string) => [
    all(what),
    ...rows.filter(({ id }) => id !== '0').toSorted(byName),
  ];
  return [
    { name: 'floor', id: 'ddFilterFloor', label: 'Floor', rows: offer(allFloors, 'Floors') },
    ...(suites
      ? [
          {
            name: 'suite',
            id: 'ddFilterSuite',
            label: 'Suite',
            rows: offer(suites, 'Suites'),
          } as const,
        ]
      : []),
    ...(locations
      ? [
          {
            name: 'location',
            id: 'ddFilterInOfficeLocation',
            label: 'Location',
            rows: offer(locations, 'Locations'),
          } as const,
        ]
      : []),
  ];
}

/** The narrowest that was chosen. */
export function requestFor(chosen: Chosen, filters: readonly Filter[]): RequestProps {
  const row = (name: Filter['name']) => {
    const rows = filters.find((filter) => filter.name === name)?.rows.slice(1);
    return rows?.find(({ id }) => id === chosen[name]);
  };
  const [tenant, issueType, assignee] = [row('tenant'), row('issueType'), row('assignee')];
  const { building } = chosen;
  if (tenant) return getWorkOrdersByTenant(tenant.id, building, true);
  if (issueType) return getWorkOrdersByIssueType(issueType.name, building, true);
  if (assignee) return getWorkOrdersByAssignee(assignee.id, building, true);
  return getWorkOrdersByBuilding(building, true, {
    floor: row('floor')?.name ?? '',
    suite: row('suite')?.id ?? '',
    inOfficeLocation: row('location')?.name ?? '',
  });
}
