/**
 * Loads the tenant center: a roster for each building, and the work orders, contacts, notes and documents of
 * each tenant. It has no change codes, so only loads that the user waits for read it, and always all of it.
 */
import { buildingUpdates } from '../buildings/loaders.ts';
import { eachUnlessWritten } from '../core/reads/reads.ts';
import { remove, type StoreOps } from '../core/store/store.ts';
import { id, isList, list, type Fields } from '../core/text/decode.ts';
import { removeListedPhotos } from '../photos/pending-photos.ts';
import type { Run } from '../sync/engine/run.ts';
import { batchWriter } from '../sync/engine/batch-writer.ts';
import { photoOwner } from './photos.ts';
import {
  ask,
  shouldStoreRoster,
  keepPart,
  keepRoster,
  PARTS,
  rostersIn,
  tenantsOf,
  type Part,
} from './reply.ts';
import { tenantKey } from './repository.ts';

/**
 * All that the server can show of a tenant. Each part is read by itself, since a request for everything takes
 * the server too long.
 */
const SHOWN = [...PARTS.flatMap(({ shows }) => shows), 'QuickAlerts'];

export async function loadTenants(run: Run): Promise<void> {
  run.progress('Loading your tenant records');
  const { value: rosters } = await run.read(ask({ countsOnly: 1 }), 'Tenants Center', rostersIn);
  // The organization doesn't use the tenant center.
  if (rosters.length === 0) return;
  const { rows: buildings } = await buildingUpdates(run);
  const writer = batchWriter(run);
  async function loadBuilding({ id: buildingId }: { readonly id: string }): Promise<void> {
    const tenants = tenantsOf(rosters, buildingId);
    if (!(await shouldStoreRoster(run, buildingId, tenants)) || !tenants) return;
    writer.write(eachUnlessWritten(await keepRoster(tenants, buildingId)));
    if (tenants.length === 0) return;
    const readAt = Date.now();
    // If a part can't be read, the stored one stays.
    let withFiles: readonly Fields[] = [];
    for (const part of PARTS) {
      const sent = await readPart(run, part, buildingId);
      writer.write(eachUnlessWritten(sent.flatMap((tenant) => partOps(part, tenant, buildingId))));
      if (part.lists.includes('documents')) {
        withFiles = sent.filter((tenant) => isList(tenant['documents']));
      }
    }
    const photos = withFiles.map((tenant) => photoOwner(id(tenant['id']), buildingId));
    const listed = await removeListedPhotos(photos, readAt);
    writer.write(() => listed);
  }
  await run
    .each('Loading tenant data for building', buildings, loadBuilding)
    .finally(() => writer.done());
}

/** One part of all tenants of a building, as the server has sent it. */
async function readPart(run: Run, part: Part, buildingId: string): Promise<readonly Fields[]> {
  const others = SHOWN.filter((name) => !part.shows.includes(name));
  const { value: tenants } = await run.read(
    ask({
      ...Object.fromEntries(others.map((name) => [`show${name}`, 0])),
      id_site: buildingId,
    }),
    `Tenants for Building ${buildingId}`,
    (fields) => rostersIn(fields)?.[0]?.tenants,
  );
  return tenants;
}

/**
 * The operations that store a part. Empty parts aren't stored: most tenants have no open work order, and many
 * no notes.
 */
function partOps(part: Part, tenant: Fields, buildingId: string): StoreOps {
  const isNone = part.lists.every(
    (name) => isList(tenant[name]) && list(tenant[name], () => true).length === 0,
  );
  // The contacts are stored even if there are none: they show that the tenant was read.
  return isNone && part.part !== 'tenantContacts'
    ? remove([tenantKey(part.part, id(tenant['id']), buildingId)])
    : keepPart(part, tenant, buildingId);
}
