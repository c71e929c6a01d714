/**
 * Brings the tenant center to the device: a roster for each building, and of every tenant the work
 * orders, people, notes and papers. It has no change codes, so a load that the user waits for reads
 * it whole and no other does.
 */
import { buildingUpdates } from '../buildings/loaders.ts';
import { eachUnlessWritten } from '../core/reads/reads.ts';
import { getReadReq, type Parameters } from '../core/requests/builders.ts';
import { remove, type Step, type Steps } from '../core/store/store.ts';
import { id, list, record, type Fields } from '../core/text/decode.ts';
import type { Run } from '../sync/engine/run.ts';
import { writeTogether } from '../sync/engine/write-together.ts';
import { rosterKey, rosterKeys, tenantKey, type TenantPart } from './repository.ts';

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
  /** The tenant's lists, and how they are kept. */
  readonly lists: readonly string[];
  readonly keep: (lists: readonly (readonly Fields[])[]) => unknown;
}[] = [
  {
    part: 'tenantWO',
    shows: ['Alerts', 'WorkOrders'],
    lists: ['workOrders'],
    keep: ([data]) => ({ data }),
  },
  {
    part: 'tenantContacts',
    shows: ['Contacts'],
    lists: ['contacts'],
    keep: ([contacts]) => contacts,
  },
  { part: 'tenantNotes', shows: ['Notes'], lists: ['notes'], keep: ([notes]) => notes },
  {
    part: 'tenantDocuments',
    shows: ['Cois', 'Leases', 'Docs'],
    lists: ['cois', 'leases', 'documents'],
    keep: ([cois, leases, documents]) => ({ cois, leases, documents }),
  },
];

interface Roster {
  readonly id: string;
  readonly tenants: readonly Fields[];
}

export async function loadTenants(run: Run): Promise<void> {
  run.progress('Loading your tenant records');
  const { value: rosters } = await run.read(ask({ countsOnly: 1 }), 'Tenants Center', rostersIn);
  // The organization keeps none.
  if (rosters.length === 0) return;
  const { rows: buildings } = await buildingUpdates(run);
  const writer = writeTogether(run);
  const loadBuilding = async ({ id: buildingId }: { id: string }) => {
    const { tenants = [] } = rosters.find((one) => one.id === buildingId) ?? {};
    const details = tenants.length > 0 ? await readDetails(run, buildingId) : [];
    // What was there goes, unless it comes again.
    const steps: Steps = [
      ...remove(await rosterKeys(buildingId)),
      [rosterKey(buildingId), JSON.stringify(tenants)],
      ...details,
    ];
    writer.write(eachUnlessWritten(steps));
  };
  await run
    .each('Loading tenant data for building', buildings, loadBuilding)
    .finally(() => writer.done());
}

function rostersIn({ contactManager }: Fields): Roster[] | undefined {
  const { buildings } = record(contactManager);
  if (!Array.isArray(buildings)) return undefined;
  return list(buildings, (building) => ({
    id: id(record(building)['id']),
    tenants: list(record(building)['tenants'], record),
  }));
}

/** What there is of each tenant; most have no open work order, and many no notes. */
async function readDetails(run: Run, buildingId: string): Promise<Steps> {
  const steps: Step[] = [];
  for (const { part, shows, lists, keep } of PARTS) {
    const left = SHOWN.filter((name) => !shows.includes(name));
    const { value: tenants } = await run.read(
      ask({
        ...Object.fromEntries(left.map((name) => [`show${name}`, 0])),
        id_site: buildingId,
      }),
      `Tenants for Building ${buildingId}`,
      // A reply without the building says nothing of its tenants.
      (fields) => rostersIn(fields)?.[0]?.tenants,
    );
    for (const tenant of tenants) {
      const read = lists.map((name) => list(tenant[name], record));
      if (read.every((rows) => rows.length === 0)) continue;
      steps.push([tenantKey(part, id(tenant['id']), buildingId), JSON.stringify(keep(read))]);
    }
  }
  return steps;
}
