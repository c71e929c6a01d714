/** Stores the tenant center: a roster for each building, and separately the data of each tenant. */
import { getPMO } from '../core/session/session.ts';
import { getKV, getKVs, remove, type StoreOp, type StoreOps } from '../core/store/store.ts';
import { decodeJSON, storedByKey } from '../core/store/stored.ts';
import { list, named, record, type Named } from '../core/text/decode.ts';
import { pendingPhotosKey } from '../photos/pending-photos.ts';
import type { Watched } from '../records/watch.ts';
import { photosTaken, type TenantFile } from './photos.ts';
import {
  decodeCertificate,
  decodeContact,
  decodeDocument,
  decodeLease,
  decodeNote,
  decodeOrder,
  decodeTenant,
  type Note,
  type Tenant,
  type TenantOrder,
} from './tenant.ts';

const PARTS = ['tenantWO', 'tenantContacts', 'tenantNotes', 'tenantDocuments'] as const;
export type TenantPart = (typeof PARTS)[number];

export function rosterKey(buildingId: string): string {
  return `tenantsByBuilding_${buildingId}_${getPMO().id}`;
}

export function tenantKey(part: TenantPart, tenantId: string, buildingId: string): string {
  return `${part}_${tenantId}_${buildingId}_${getPMO().id}`;
}

/** The keys of a tenant's data, without the row in the roster. */
export function tenantKeys(tenantId: string, buildingId: string): readonly string[] {
  return PARTS.map((part) => tenantKey(part, tenantId, buildingId));
}

/** The operations that remove a tenant who has left the building. */
export function removeTenant(tenantId: string, buildingId: string): StoreOps {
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

/** The keys of all tenants of a building. */
export async function rosterKeys(buildingId: string): Promise<readonly string[]> {
  const tenants = await readRoster(buildingId);
  return [rosterKey(buildingId), ...tenants.flatMap(({ id }) => tenantKeys(id, buildingId))];
}

const readTenants = storedByKey((json): readonly Tenant[] | undefined =>
  Array.isArray(json) ? list(json, decodeTenant) : undefined,
);

/** The tenants in the server's order; undefined until they were loaded for the first time. */
export function roster(buildingId: string): Watched<readonly Tenant[] | undefined> {
  const key = rosterKey(buildingId);
  return { keys: [key], read: () => readTenants(key) };
}

/** The data of a tenant. */
export type Tenancy = Awaited<ReturnType<typeof readTenancy>>;

export function tenancy(tenantId: string, buildingId: string): Watched<Tenancy> {
  return {
    keys: [...tenantKeys(tenantId, buildingId), pendingPhotosKey()],
    read: () => readTenancy(tenantId, buildingId),
  };
}

async function readTenancy(tenantId: string, buildingId: string) {
  const [stored, taken] = await Promise.all([
    getKVs(tenantKeys(tenantId, buildingId)),
    photosTaken(tenantId, buildingId),
  ]);
  const [orders, contacts, notes, papers] = stored.map(decodeJSON);
  const { leases, cois, documents } = record(papers);
  return {
    /** Whether the tenant was ever read. Then there is a list of contacts, even if it is empty. */
    isRead: contacts !== undefined,
    workOrders: list(record(orders)['data'], decodeOrder),
    contacts: list(contacts, decodeContact),
    notes: list(notes, decodeNote),
    leases: list(leases, decodeLease),
    certificates: list(cois, decodeCertificate),
    documents: [...taken, ...list(documents, decodeDocument)] as readonly TenantFile[],
  } as const;
}

/** The operation that adds a new note before the others. */
export function addNote(note: Note, tenantId: string, buildingId: string): StoreOp {
  return [
    tenantKey('tenantNotes', tenantId, buildingId),
    (notes) => JSON.stringify([note, ...list(decodeJSON(notes), record)]),
  ];
}

/**
 * The operations that add a new work order, and count it in the roster. It is counted by a link, which is removed
 * if the user deletes the order before it is sent.
 */
export function addOrder(order: TenantOrder, tenantId: string, buildingId: string): StoreOps {
  const link = { serviceRequestId: order.serviceRequestId };
  const counted = (tenant: unknown) =>
    named(tenant).id === tenantId
      ? { ...record(tenant), newOrders: [link, ...list(record(tenant)['newOrders'], record)] }
      : tenant;
  return [
    [
      tenantKey('tenantWO', tenantId, buildingId),
      (orders) =>
        JSON.stringify({ data: [order, ...list(record(decodeJSON(orders))['data'], record)] }),
    ],
    [
      rosterKey(buildingId),
      (roster) => roster && JSON.stringify(list(decodeJSON(roster), counted)),
    ],
  ];
}
