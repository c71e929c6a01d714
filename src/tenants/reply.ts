/** The request for the tenant center, and what is stored of the reply. */
import { getReadReq, type Parameters } from '../core/requests/builders.ts';
import { remove, type StoreOps } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { id, isList, list, record, type Fields } from '../core/text/decode.ts';
import { listIn, shouldStoreList } from '../sync/engine/empty-lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { readRoster, rosterKey, tenantKey, tenantKeys, type TenantPart } from './repository.ts';

export const ask = (parameters: Parameters) =>
  getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetTenantCenter', ...parameters }, 'OBMBPM');

interface Roster {
  readonly id: string;
  /** Undefined if something else is in their place. */
  readonly tenants: readonly Fields[] | undefined;
}

/** Undefined if something else is in their place. */
export function rostersIn({ contactManager }: Fields): Roster[] | undefined {
  if (!contactManager) return [];
  if (typeof contactManager !== 'object') return undefined;
  const buildings = listIn(record(contactManager), 'buildings')?.rows;
  if (!buildings) return undefined;
  return list(buildings, record).map((building) => {
    const tenants = listIn(building, 'tenants')?.rows;
    return { id: id(building['id']), tenants: tenants && list(tenants, record) };
  });
}

/** A building that the server doesn't list has no tenants. */
export function tenantsOf(rosters: readonly Roster[], buildingId: string): Roster['tenants'] {
  const roster = rosters.find((one) => one.id === buildingId);
  return roster ? roster.tenants : [];
}

/** Whether to store the server's tenants of a building. `rows` is undefined if it has sent none. */
export function shouldStoreRoster(
  run: Run,
  buildingId: string,
  rows: readonly Fields[] | undefined,
): Promise<boolean> {
  const hasRows = async () => (await readRoster(buildingId)).length > 0;
  return shouldStoreList(run, { rows, sign: '' }, { hasRows, unsigned: rosterKey(buildingId) });
}

/** The operations that store the tenants of a building, and remove all data of those who have left. */
export async function keepRoster(
  tenants: readonly Fields[],
  buildingId: string,
): Promise<StoreOps> {
  const present = new Set(tenants.map((tenant) => id(tenant['id'])));
  const departed = (await readRoster(buildingId)).filter((tenant) => !present.has(tenant.id));
  return [
    [rosterKey(buildingId), JSON.stringify(tenants)],
    ...remove(departed.flatMap((tenant) => tenantKeys(tenant.id, buildingId))),
  ];
}

export interface Part {
  readonly part: TenantPart;
  /** What the request has to ask for. */
  readonly shows: readonly string[];
  /** The lists of the reply that belong to it. */
  readonly lists: readonly string[];
  /** The value to store, from the lists that were sent and the stored value. */
  readonly keep: (lists: Fields, before: unknown) => unknown;
}

/** The parts of a tenant's data that are stored besides the row in the roster. */
export const PARTS: readonly Part[] = [
  {
    part: 'tenantWO',
    shows: ['Alerts', 'WorkOrders'],
    lists: ['workOrders'],
    keep: ({ workOrders: data }) => ({ data }),
  },
  {
    part: 'tenantContacts',
    shows: ['Contacts'],
    lists: ['contacts'],
    keep: ({ contacts }) => contacts,
  },
  { part: 'tenantNotes', shows: ['Notes'], lists: ['notes'], keep: ({ notes }) => notes },
  {
    part: 'tenantDocuments',
    shows: ['Cois', 'Leases', 'Docs'],
    lists: ['cois', 'leases', 'documents'],
    keep: (lists, before) => ({ ...record(before), ...lists }),
  },
];

/**
 * The operations that store a part. A list that the reply doesn't have, or that is no list there, stays as it
 * is stored.
 */
export function keepPart(
  { part, lists, keep }: Part,
  tenant: Fields,
  buildingId: string,
): StoreOps {
  const key = tenantKey(part, id(tenant['id']), buildingId);
  const sent = lists.filter((name) => isList(tenant[name]));
  if (sent.length === 0) {
    // A tenant without contacts may come without the list. It is stored, since it shows that the tenant was read.
    return part === 'tenantContacts' && listIn(tenant, 'contacts')
      ? [[key, (kept) => kept ?? '[]']]
      : [];
  }
  const rows = Object.fromEntries(sent.map((name) => [name, list(tenant[name], record)]));
  const merge = (kept?: string) => JSON.stringify(keep(rows, decodeJSON(kept)));
  const isComplete = sent.length === lists.length;
  return [[key, isComplete ? merge() : merge]];
}
