/** How the server is asked about the tenants of its buildings, and what is kept of the answer. */
import { getReadReq, type Parameters } from '../core/requests/builders.ts';
import { remove, type StoreOps } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { id, isList, list, record, type Fields } from '../core/text/decode.ts';
import { shouldStoreList } from '../sync/engine/empty-lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { readRoster, rosterKey, tenantKey, tenantKeys, type TenantPart } from './repository.ts';

export const ask = (parameters: Parameters) =>
  getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetTenantCenter', ...parameters }, 'OBMBPM');

interface Roster {
  readonly id: string;
  readonly tenants: readonly Fields[];
}

export function rostersIn({ contactManager }: Fields): Roster[] | undefined {
  if (!contactManager) return [];
  const { buildings } = record(contactManager);
  if (!Array.isArray(buildings)) return undefined;
  // One without such a list says nothing of its tenants.
  return list(buildings, record)
    .filter(({ tenants }) => isList(tenants))
    .map((building) => ({ id: id(building['id']), tenants: list(building['tenants'], record) }));
}

/** Whether what the server says of a building is to be stored; undefined where it says nothing. */
export function isRosterMeant(
  run: Run,
  buildingId: string,
  rows: readonly Fields[] | undefined,
): Promise<boolean> {
  const hasRows = async () => (await readRoster(buildingId)).length > 0;
  return shouldStoreList(run, { rows, sign: '' }, { hasRows, unsigned: rosterKey(buildingId) });
}

/** The steps that keep a building's tenants as the server has sent them, and nothing of those who have left. */
export async function keepRoster(
  tenants: readonly Fields[],
  buildingId: string,
): Promise<StoreOps> {
  const here = new Set(tenants.map((tenant) => id(tenant['id'])));
  const gone = (await readRoster(buildingId)).filter((tenant) => !here.has(tenant.id));
  return [
    [rosterKey(buildingId), JSON.stringify(tenants)],
    ...remove(gone.flatMap((tenant) => tenantKeys(tenant.id, buildingId))),
  ];
}

export interface Part {
  readonly part: TenantPart;
  /** What the server has to show for it. */
  readonly shows: readonly string[];
  /** The tenant's lists. */
  readonly lists: readonly string[];
  /** How those that have come are kept, over what was. */
  readonly keep: (lists: Fields, before: unknown) => unknown;
}

/** What is kept of a tenant beside the row in the roster. */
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

/** What the reply leaves out stays as it was, also where something else stands in the place of a list. */
export function keepPart(
  { part, lists, keep }: Part,
  tenant: Fields,
  buildingId: string,
): StoreOps {
  const come = lists.filter((name) => isList(tenant[name]));
  if (come.length === 0) return [];
  const rows = Object.fromEntries(come.map((name) => [name, list(tenant[name], record)]));
  const over = (kept?: string) => JSON.stringify(keep(rows, decodeJSON(kept)));
  const isWhole = come.length === lists.length;
  return [[tenantKey(part, id(tenant['id']), buildingId), isWhole ? over() : over]];
}
