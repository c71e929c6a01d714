/** Where the tenant center is kept. */
import { getPMO } from '../core/session/session.ts';
import { getKV, remove, type Steps } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { list, named, record, type Named } from '../core/text/decode.ts';

const PARTS = ['tenantWO', 'tenantContacts', 'tenantNotes', 'tenantDocuments'] as const;
export type TenantPart = (typeof PARTS)[number];

export function rosterKey(buildingId: string): string {
  return `tenantsByBuilding_${buildingId}_${getPMO().id}`;
}

export function tenantKey(part: TenantPart, tenantId: string, buildingId: string): string {
  return `${part}_${tenantId}_${buildingId}_${getPMO().id}`;
}

/** Whatever may be kept of a tenant beside the row in the roster. */
export function tenantKeys(tenantId: string, buildingId: string): readonly string[] {
  return PARTS.map((part) => tenantKey(part, tenantId, buildingId));
}

/** Takes one who has left the building out of all that is kept. */
export function removeTenant(tenantId: string, buildingId: string): Steps {
  const isOther = (tenant: unknown) => named(tenant).id !== tenantId;
  return [
    [
      rosterKey(buildingId),
      (roster) => roster && JSON.stringify(list(decodeJSON(roster), record).filter(isOther)),
    ],
    ...remove(tenantKeys(tenantId, buildingId)),
  ];
}

export async function readRoster(buildingId: string): Promise<readonly Named[]> {
  return list(decodeJSON(await getKV(rosterKey(buildingId))), named);
}

/** All of a building. */
export async function rosterKeys(buildingId: string): Promise<readonly string[]> {
  const tenants = await readRoster(buildingId);
  return [rosterKey(buildingId), ...tenants.flatMap(({ id }) => tenantKeys(id, buildingId))];
}
