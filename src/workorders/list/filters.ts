/** The filters above the lists of work orders. */
import type { Building } from '../../buildings/building.ts';
import { getBuilding, getPartialBuildingList, type Summary } from '../../buildings/buildings.ts';
import { getAllTenants } from '../../buildings/tenants.ts';
import { getPMO } from '../../core/session/session.ts';
import { byName } from '../../core/text/by-name.ts';
import type { Named } from '../../core/text/decode.ts';
import { buildingFilter } from '../../records/list/building-filter.ts';
import type * as records from '../../records/list/filters.ts';

export type FilterName =
  | 'building'
  | 'tenant'
  | 'issueType'
  | 'assignee'
  | 'floor'
  | 'suite'
  | 'location';
export type Chosen = records.Chosen<FilterName>;

export const FILTERS = {
  building: () => buildingFilter('ddFilterBuilding'),
  tenant: async ({ building }: Chosen) => {
    const { referToTenantAs: label, referToTenantAsPlural } = getPMO();
    const [tenants, names] = await Promise.all([getAllTenants(), getPartialBuildingList('names')]);
    const rows = [all(referToTenantAsPlural), ...sortedIn(building, tenants, names)];
    return { id: 'ddFilterTenant', label, rows };
  },
  issueType: async ({ building }: Chosen) => {
    const types = issueTypesOf(only(building, await getPartialBuildingList('issueTypes')));
    const rows = [all('Issue Types'), ...types];
    return { id: 'ddFilterIssueType', label: 'Issue Type', rows };
  },
  assignee: async ({ building }: Chosen) => {
    const buildings = only(building, await getPartialBuildingList('assignees'));
    const people = uniqueById(buildings.flatMap(({ assignees }) => assignees));
    const rows = [all('Assignees'), ...people.filter(({ id }) => id !== '0')];
    return { id: 'ddFilterAssignee', label: 'Assignee', rows };
  },
  floor: async (chosen: Chosen) => {
    const { referToFloorAs: label, referToFloorAsPlural } = getPMO();
    return {
      id: 'ddFilterFloor',
      label,
      rows: offer(referToFloorAsPlural, await floorsIn(chosen)),
    };
  },
  suite: async (chosen: Chosen) => ({
    id: 'ddFilterSuite',
    label: 'Suite',
    rows: offer('Suites', await suitesIn(chosen)),
  }),
  location: async (chosen: Chosen) => {
    const suite = (await suitesIn(chosen)).find(({ id }) => id === chosen.suite?.id);
    return {
      id: 'ddFilterInOfficeLocation',
      label: 'Location',
      rows: offer('Locations', suite?.inOfficeLocations ?? []),
    };
  },
} as const satisfies records.Filters<FilterName>;

const all = (what: string) => ({ id: '0', name: `-- All ${what} --` });

const offer = (what: string, rows: readonly Named[]) => [
  all(what),
  ...rows.filter(({ id }) => id !== '0').toSorted(byName),
];

async function floorsIn({ building }: Chosen): Promise<Building['allFloors']> {
  return (building && (await getBuilding(building.id)))?.allFloors ?? [];
}

async function suitesIn(chosen: Chosen): Promise<Building['allFloors'][number]['suites']> {
  return (await floorsIn(chosen)).find(({ id }) => id === chosen.floor?.id)?.suites ?? [];
}

const only = <T extends Summary<'names'>>(building: Named | undefined, buildings: readonly T[]) =>
  buildings.filter(({ buildingId }) => !building || buildingId === building.id);

const uniqueById = <T extends Named>(rows: readonly T[]): readonly T[] =>
  [...new Map(rows.toReversed().map((row) => [row.id, row])).values()].toReversed();

/** Thousands of names are sorted only once, until they change. */
const sorted = new WeakMap<object, readonly Named[]>();
const sortedIn: typeof tenantsIn = (building, tenants, buildings) => {
  if (building) return tenantsIn(building, tenants, buildings);
  const rows = sorted.get(tenants) ?? tenantsIn(building, tenants, buildings);
  sorted.set(tenants, rows);
  return rows;
};

/** If several tenants have the same name, their building is added. */
export function tenantsIn(
  building: Named | undefined,
  tenants: Readonly<Record<string, readonly Named[]>>,
  buildings: readonly Summary<'names'>[],
): readonly Named[] {
  const found = new Map<string, Named & { readonly at: string }>();
  const times = new Map<string, number>();
  for (const { buildingId, buildingName } of only(building, buildings)) {
    for (const { id, name } of tenants[buildingId] ?? []) {
      if (found.has(id)) continue;
      found.set(id, { id, name, at: buildingName });
      times.set(name, (times.get(name) ?? 0) + 1);
    }
  }
  return [...found.values()]
    .map(({ id, name, at }) => ({ id, name: times.get(name)! > 1 ? `${name}, ${at}` : name }))
    .toSorted(byName);
}

/** Each type once, below its category, which can be chosen as a whole. */
export function issueTypesOf(
  buildings: readonly Summary<'issueTypes'>[],
): readonly records.FilterRow[] {
  const types = new Map<string, records.FilterRow>();
  for (const { name, category } of buildings.flatMap(({ issueTypes }) => issueTypes)) {
    const whole = `-- ${category} --`;
    if (category) types.set(category, { id: whole, name: whole, category });
    types.set(`${category}\n${name}`, { id: `${category}\n${name}`, name, category });
  }
  return [...types]
    .toSorted(([one], [other]) => byName({ name: one }, { name: other }))
    .map(([, row]) => row);
}
