/**
 * Brings the tenant center to the device: a roster for each building, and of every tenant the work
 * orders, people, notes and papers. It has no change codes, so a load that the user waits for reads
 * it whole and no other does.
 */
import { buildingUpdates } from '../buildings/loaders.ts';
import { eachUnlessWritten } from '../core/reads/reads.ts';
import { remove, type StoreOps } from '../core/store/store.ts';
import { id, isList, list, type Fields } from '../core/text/decode.ts';
import { letGoOfListed } from '../photos/pending-photos.ts';
import type { Run } from '../sync/engine/run.ts';
import { batchWriter } from '../sync/engine/batch-writer.ts';
import { filed } from './photos.ts';
import { ask, isRosterMeant, keepPart, keepRoster, PARTS, rostersIn, type Part } from './reply.ts';
import { tenantKey } from './repository.ts';

/** The server is asked for each part by itself: all at once would take it too long. */
const SHOWN = [...PARTS.flatMap(({ shows }) => shows), 'QuickAlerts'];

export async function loadTenants(run: Run): Promise<void> {
  run.progress('Loading your tenant records');
  const { value: rosters } = await run.read(ask({ countsOnly: 1 }), 'Tenants Center', rostersIn);
  // The organization keeps none.
  if (rosters.length === 0) return;
  const { rows: buildings } = await buildingUpdates(run);
  const writer = batchWriter(run);
  async function loadBuilding({ id: buildingId }: { readonly id: string }): Promise<void> {
    const tenants = rosters.find((one) => one.id === buildingId)?.tenants;
    if (!(await isRosterMeant(run, buildingId, tenants)) || !tenants) return;
    writer.write(eachUnlessWritten(await keepRoster(tenants, buildingId)));
    if (tenants.length === 0) return;
    const readAt = Date.now();
    // What can't be had stays as it was.
    let withFiles: readonly Fields[] = [];
    for (const part of PARTS) {
      const sent = await readPart(run, part, buildingId);
      writer.write(
        eachUnlessWritten(sent.flatMap((tenant) => partSteps(part, tenant, buildingId))),
      );
      if (part.lists.includes('documents')) {
        withFiles = sent.filter((tenant) => isList(tenant['documents']));
      }
    }
    const photos = withFiles.map((tenant) => filed(id(tenant['id']), buildingId));
    const listed = await letGoOfListed(photos, readAt);
    writer.write(() => listed);
  }
  await run
    .each('Loading tenant data for building', buildings, loadBuilding)
    .finally(() => writer.done());
}

/** Of each tenant, as the server has sent it. */
async function readPart(run: Run, part: Part, buildingId: string): Promise<readonly Fields[]> {
  const left = SHOWN.filter((name) => !part.shows.includes(name));
  const { value: tenants } = await run.read(
    ask({
      ...Object.fromEntries(left.map((name) => [`show${name}`, 0])),
      id_site: buildingId,
    }),
    `Tenants for Building ${buildingId}`,
    (fields) => rostersIn(fields)?.[0]?.tenants,
  );
  return tenants;
}

/** Nothing is kept where there is nothing: most have no open work order, and many no notes. */
function partSteps(part: Part, tenant: Fields, buildingId: string): StoreOps {
  const isNone = part.lists.every(
    (name) => isList(tenant[name]) && list(tenant[name], () => true).length === 0,
  );
  // The list of people tells that a tenant was read, even when there are none.
  return isNone && part.part !== 'tenantContacts'
    ? remove([tenantKey(part.part, id(tenant['id']), buildingId)])
    : keepPart(part, tenant, buildingId);
}
