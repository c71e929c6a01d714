/**
 * Brings the tenant center to the device: a roster for each building, and of every tenant the work
 * orders, people, notes and papers. It has no change codes, so a load that the user waits for reads
 * it whole and no other does.
 */
import { loadRecords, type RecordSource, type Row } from '../sync/engine/lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { buildingUpdates } from '../buildings/loaders.ts';
import { getReadReq, type Parameters } from '../core/requests/builders.ts';
import { remove } from '../core/store/store.ts';
import { id, list, record, type Fields } from '../core/text/decode.ts';
import { readRoster, rosterKey, tenantKey, tenantKeys, type TenantPart } from './repository.ts';

const ask = (parameters: Parameters) =>
  getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetTenantCenter', ...parameters }, 'OBMBPM');

const SHOWN = [
  'Alerts',
  'WorkOrders',
  'Contacts',
  'Cois',
  'Leases',
  'Docs',
  'QuickAlerts',
  'Notes',
];

/** All at once would take the server too long. */
const PARTS: readonly {
  readonly part: TenantPart;
  readonly shows: readonly string[];
  readonly take: (tenant: Fields) => unknown;
}[] = [
  {
    part: 'tenantWO',
    shows: ['Alerts', 'WorkOrders'],
    take: ({ workOrders = [] }) => ({ data: workOrders }),
  },
  { part: 'tenantContacts', shows: ['Contacts'], take: ({ contacts = [] }) => contacts },
  { part: 'tenantNotes', shows: ['Notes'], take: ({ notes = [] }) => notes },
  {
    part: 'tenantDocuments',
    shows: ['Cois', 'Leases', 'Docs'],
    take: ({ cois = [], leases = [], documents = [] }) => ({ cois, leases, documents }),
  },
];

interface Roster extends Row {
  readonly tenants: readonly unknown[];
}

export async function loadTenants(run: Run): Promise<void> {
  run.progress('Loading your tenant records');
  const { value: rosters } = await run.read(ask({ countsOnly: 1 }), 'Tenants Center', rostersIn);
  // The organization keeps none.
  if (rosters.length === 0) return;
  const { rows: buildings } = await buildingUpdates(run);
  const due = buildings.map(
    (building) =>
      rosters.find((one) => one.id === building.id) ?? { ...NO_ROSTER, id: building.id },
  );
  await loadRecords(run, due, ROSTERS);
}

const NO_ROSTER = { code: '', tenants: [] };

function rostersIn({ contactManager }: Fields): Roster[] | undefined {
  const { buildings } = record(contactManager);
  if (!Array.isArray(buildings)) return undefined;
  return list(buildings, (building) => ({
    ...NO_ROSTER,
    id: id(record(building)['id']),
    tenants: list(record(building)['tenants'], record),
  }));
}

/** One building whole, in one transaction: whoever has left it goes. */
const ROSTERS: RecordSource<Roster> = {
  doing: 'Loading tenant data for building',
  recordKey: rosterKey,
  async load({ id: buildingId, tenants }, run) {
    const details = tenants.length > 0 ? await readDetails(run, buildingId) : [];
    const listed = new Set(tenants.map((tenant) => id(record(tenant)['id'])));
    const gone = (await readRoster(buildingId)).filter((tenant) => !listed.has(tenant.id));
    const steps = [
      [rosterKey(buildingId), JSON.stringify(tenants)],
      ...details,
      ...remove(gone.flatMap((tenant) => tenantKeys(tenant.id, buildingId))),
    ] as const;
    return (isNewer) => steps.filter(([key]) => !isNewer(key));
  },
};

async function readDetails(run: Run, buildingId: string) {
  const steps: [key: string, value: string][] = [];
  for (const { part, shows, take } of PARTS) {
    const left = SHOWN.filter((name) => !shows.includes(name));
    const { value: rosters } = await run.read(
      ask({
        ...Object.fromEntries(left.map((name) => [`show${name}`, 0])),
        id_site: buildingId,
      }),
      `Tenants for Building ${buildingId}`,
      rostersIn,
    );
    for (const tenant of (rosters[0]?.tenants ?? []).map(record)) {
      const key = tenantKey(part, id(tenant['id']), buildingId);
      steps.push([key, JSON.stringify(take(tenant))]);
    }
  }
  return steps;
}
