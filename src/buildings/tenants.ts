/**
 * The tenants of a building, with their suites and contacts. They are stored by building, and read when a
 * picker needs them.
 */
import { getPMO } from '../core/session/session.ts';
import { getKV } from '../core/store/store.ts';
import { decodeJSON, Stored } from '../core/store/stored.ts';
import { flag, id, isList, list, named, record, type Named } from '../core/text/decode.ts';
import { suite } from './building.ts';
import { getBuildingTag } from './buildings.ts';

export type Tenant = ReturnType<typeof decodeTenant>;

export function tenantsKey(buildingId: string): string {
  return getBuildingTag(buildingId, 'tenants');
}

/** The key of the names alone. The list of all tenants is built from them. */
export function namesKey(buildingId: string): string {
  return getBuildingTag(buildingId, 'tenantNames');
}

export function allTenantsKey(): string {
  return `tenants_all_${getPMO().id}`;
}

const allTenants = new Stored<Readonly<Record<string, readonly Named[]>>>(
  allTenantsKey,
  (json) =>
    Object.fromEntries(
      Object.entries(record(json)).map(([buildingId, tenants]) => [
        buildingId,
        list(tenants, named),
      ]),
    ),
  {},
);

/** The names of all tenants, by building. The same object until they change. */
export const getAllTenants = () => allTenants.read();

/** In the organization's order; undefined if they are not on the device. */
export async function getTenants(buildingId: string): Promise<readonly Tenant[] | undefined> {
  const stored = decodeJSON(await getKV(tenantsKey(buildingId)));
  return isList(stored) ? list(stored, decodeTenant) : undefined;
}

function decodeTenant(value: unknown) {
  const fields = record(value);
  return {
    ...named(value),
    suites: list(fields['suites'], suite),
    contacts: list(fields['contacts'], contact),
    /** The tenant's companies elsewhere. */
    affiliates: list(fields['affiliates'], (affiliate) => ({
      companyId: id(record(affiliate)['companyId']),
      buildingId: id(record(affiliate)['buildingId']),
    })),
    /** Whether all contacts, not only some, may report for the affiliates. */
    isAllEmployeesSubmitter: flag(fields['isAllEmployeesSubmitter']),
  } as const;
}

function contact(value: unknown) {
  const fields = record(value);
  return {
    ...named(value),
    floor: id(fields['floor']),
    hasAccessToAllAffiliates: flag(fields['hasAccessToAllAffiliates']),
  };
}
