/**
 * Brings the tenant center to the device: a roster for each building, and of every tenant the work
 * orders, people, notes and papers. It has no change codes, so a load that the user waits for reads
 * it whole and no other does.
 */
import { buildingUpdates } from '../buildings/loaders.ts';
import { eachUnlessWritten } from '../core/reads/reads.ts';
import { remove, type Step, type Steps } from '../core/store/store.ts';
import { id, list } from '../core/text/decode.ts';
import { letGoOfListed } from '../photos/pending-photos.ts';
import type { Run } from '../sync/engine/run.ts';
import { writeTogether } from '../sync/engine/write-together.ts';
import { filed } from './photos.ts';
import { ask, isRosterMeant, keepPart, PARTS, rostersIn } from './reply.ts';
import { rosterKey, rosterKeys } from './repository.ts';

/** The server is asked for each part by itself: all at once would take it too long. */
const SHOWN = [...PARTS.flatMap(({ shows }) => shows), 'QuickAlerts'];

export async function loadTenants(run: Run): Promise<void> {
  run.progress('Loading your tenant records');
  const { value: rosters } = await run.read(ask({ countsOnly: 1 }), 'Tenants Center', rostersIn);
  // The organization keeps none.
  if (rosters.length === 0) return;
  const { rows: buildings } = await buildingUpdates(run);
  const writer = writeTogether(run);
  const loadBuilding = async ({ id: buildingId }: { id: string }) => {
    const tenants = rosters.find((one) => one.id === buildingId)?.tenants;
    if (!(await isRosterMeant(run, buildingId, tenants)) || !tenants) return;
    const readAt = Date.now();
    const details = tenants.length > 0 ? await readDetails(run, buildingId) : [];
    // What was there goes, unless it comes again.
    const steps: Steps = [
      ...remove(await rosterKeys(buildingId)),
      [rosterKey(buildingId), JSON.stringify(tenants)],
      ...details,
    ];
    const photos = tenants.map((tenant) => filed(id(tenant['id']), buildingId));
    const listed = await letGoOfListed(photos, readAt);
    writer.write(eachUnlessWritten(steps));
    writer.write(() => listed);
  };
  await run
    .each('Loading tenant data for building', buildings, loadBuilding)
    .finally(() => writer.done());
}

/** What there is of each tenant; most have no open work order, and many no notes. */
async function readDetails(run: Run, buildingId: string): Promise<Steps> {
  const steps: Step[] = [];
  for (const part of PARTS) {
    const left = SHOWN.filter((name) => !part.shows.includes(name));
    const { value: tenants } = await run.read(
      ask({
        ...Object.fromEntries(left.map((name) => [`show${name}`, 0])),
        id_site: buildingId,
      }),
      `Tenants for Building ${buildingId}`,
      (fields) => rostersIn(fields)?.[0]?.tenants,
    );
    for (const tenant of tenants) {
      const hasAny = part.lists.some((name) => list(tenant[name], () => true).length > 0);
      // The list of people tells that a tenant was read, even when there are none.
      if (hasAny || part.part === 'tenantContacts') steps.push(keepPart(part, tenant, buildingId));
    }
  }
  return steps;
}
