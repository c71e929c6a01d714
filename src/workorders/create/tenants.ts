/** The tenants for whom a work order can be created in a building, also those from other buildings. */
import type { Building } from '../../buildings/building.ts';
import { getTenants, tenantsKey, type Tenant } from '../../buildings/tenants.ts';
import { byName } from '../../core/text/by-name.ts';

export type Contact = Tenant['contacts'][number];

/** The store keys of all these tenants. */
export const tenantKeysOf = ({ buildingId, multiUnitTenants }: Building): readonly string[] =>
  [buildingId, ...multiUnitTenants.map(({ bldgId }) => bldgId)].map(tenantsKey);

/** By name; undefined if the device doesn't have the building's own tenants. */
export async function tenantsOf(building: Building): Promise<readonly Tenant[] | undefined> {
  const [own, ...others] = await Promise.all([
    getTenants(building.buildingId),
    ...building.multiUnitTenants.map(async ({ id, name, bldgId, bldgName }) => {
      const tenant = (await getTenants(bldgId))?.find((one) => one.id === id);
      return {
        id,
        name: `${name} - ${bldgName}`,
        suites: [],
        contacts: tenant ? contactsFor(tenant, building.buildingId) : [],
        affiliates: tenant?.affiliates ?? [],
        isAllEmployeesSubmitter: tenant?.isAllEmployeesSubmitter ?? false,
      };
    }),
  ]);
  return own && [...own, ...others].toSorted(byName);
}

/** Whether the contact may report for the affiliates of their own company. */
export function mayReportForAffiliates(contact: Contact, tenant: Tenant): boolean {
  return tenant.isAllEmployeesSubmitter || contact.hasAccessToAllAffiliates;
}

function contactsFor(tenant: Tenant, buildingId: string): Contact[] {
  const isHere = tenant.affiliates.some((affiliate) => affiliate.buildingId === buildingId);
  return tenant.contacts.filter((contact) => isHere && mayReportForAffiliates(contact, tenant));
}
