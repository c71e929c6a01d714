/** The suites of a building that a new work order can be for, and the locations within them. */
import { sayPlace } from '../../buildings/place.ts';
import type { Building } from '../../buildings/building.ts';
import type { Tenant } from '../../buildings/tenants.ts';
import { byName } from '../../core/text/by-name.ts';
import type { Named } from '../../core/text/decode.ts';
import type { WorkOrderSeed } from '../../records/new-work-order.ts';
import { mayReportForAffiliates, type Contact } from './tenants.ts';

export interface OfferedSuite extends Named {
  /** The heading under which it is offered. */
  readonly category: string;
  readonly inOfficeLocations: readonly Named[];
}

const COMMON_AREAS = '-- Tenant Common Areas --';
const OCCUPIED = '-- Occupied Suites --';
const NOWHERE: Named = { id: '0', name: 'N/A' };

interface Reported {
  readonly building: Building;
  readonly tenants: readonly Tenant[];
  /** Undefined when the user reports for the organization itself. */
  readonly tenant: Tenant | undefined;
  readonly contact: Contact | undefined;
}

/** Grouped in the building's order, and by name within a group. Empty if floors are typed in the building. */
export function suitesFor(reported: Reported): readonly OfferedSuite[] {
  const { building, tenants, tenant } = reported;
  if (!building.showSuites) return [];
  const offered: readonly OfferedSuite[] = tenant
    ? [
        ...tenant.suites,
        ...building.defaultSuites.filter(({ category }) => category !== OCCUPIED),
        ...affiliatedSuites(reported, tenant),
      ]
    : [...commonAreas(tenants), ...building.defaultSuites];
  const headings = new Set(offered.map(({ category }) => category).filter(Boolean));
  const suites = [...headings].flatMap((heading) =>
    offered.filter(({ category }) => category === heading).toSorted(byName),
  );
  return tenant ? suites : [wholeBuilding(building, tenants), ...suites];
}

function wholeBuilding(building: Building, tenants: readonly Tenant[]): OfferedSuite {
  const { buildingId: id, buildingName: name } = building;
  return { id, name, category: '', inOfficeLocations: commonLocations(building, tenants) };
}

const commonAreas = (tenants: readonly Tenant[]) =>
  uniqueByName(
    tenants.flatMap(({ suites }) => suites).filter(({ category }) => category === COMMON_AREAS),
  );

/** The suites of the other companies that the contact may report for. */
function affiliatedSuites(
  { building, tenants, contact }: Reported,
  tenant: Tenant,
): OfferedSuite[] {
  const isSubmitter = contact !== undefined && mayReportForAffiliates(contact, tenant);
  const affiliated = new Set(
    tenant.affiliates
      .filter(({ buildingId }) => isSubmitter && buildingId === building.buildingId)
      .map(({ companyId }) => companyId),
  );
  const others = tenants.filter((other) => other !== tenant && affiliated.has(other.id));
  return others.flatMap(({ name, suites }) =>
    suites.map((suite) => ({ ...suite, category: `-- ${name} --` })),
  );
}

/** The locations of the suite or, if it has none, of the whole building. */
export function locationsFor(
  suite: OfferedSuite | undefined,
  building: Building,
  tenants: readonly Tenant[],
): readonly Named[] {
  if (suite && suite.inOfficeLocations.length > 0) return suite.inOfficeLocations;
  const common = commonLocations(building, tenants);
  return common.length > 0 ? common : [NOWHERE];
}

function commonLocations({ defaultSuites }: Building, tenants: readonly Tenant[]) {
  const suites = [...defaultSuites, ...tenants.flatMap((tenant) => tenant.suites)];
  return uniqueByName(suites.flatMap(({ inOfficeLocations }) => inOfficeLocations));
}

/** The first row with each name. */
function uniqueByName<T extends Pick<Named, 'name'>>(rows: readonly T[]): T[] {
  const names = new Set<string>();
  return rows.filter(({ name }) => !names.has(name) && names.add(name));
}

/** Floor and suite of a name such as "12,1200"; undefined for other names. */
export function floorAndSuite(name: string): readonly [floor: string, suite: string] | undefined {
  const parts = name.split(',');
  return parts.length === 2 ? (parts as [string, string]) : undefined;
}

export function saySuite(name: string): string {
  const [floor = '', suite = ''] = floorAndSuite(name) ?? [];
  return sayPlace({ floor, suite }) || name;
}

/** In characters. */
export const LONGEST = { floor: 4, location: 30 };

/**
 * The place that the form was opened for, in a building where floors are typed. A suite, or a floor that is
 * too long for its field, is put in front of the location, unless the building allows only its own locations.
 */
export function typedPlace(seed: Partial<WorkOrderSeed>, isStrict: boolean) {
  const [itsFloor = '', suite = ''] = floorAndSuite(seed.suite?.name ?? '') ?? [];
  const { floor = itsFloor, location = '' } = seed;
  const hasRoom = floor.length <= LONGEST.floor;
  const whole = sayPlace({
    floor: hasRoom ? '' : floor,
    suite,
    location: location === NOWHERE.name ? '' : location,
  });
  return {
    floor: hasRoom ? floor : '',
    location: isStrict ? location : whole.slice(0, LONGEST.location),
  };
}
