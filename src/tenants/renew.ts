/**
 * Reads the tenants on screen again. Nothing else does so after the first load, so it happens in ON-DEMAND
 * mode and while changes are unsent, too.
 */
import { eachUnlessWritten } from '../core/reads/reads.ts';
import { getPMO } from '../core/session/session.ts';
import { id, isList, list, record, type Fields } from '../core/text/decode.ts';
import { removeListedPhotos } from '../photos/pending-photos.ts';
import { shouldStoreList } from '../sync/engine/empty-lists.ts';
import { invalidateLists, renewList, type RenewOptions } from '../sync/engine/fresh.ts';
import type { Run } from '../sync/engine/run.ts';
import { photoOwner } from './photos.ts';
import {
  ask,
  shouldStoreRoster,
  keepPart,
  keepRoster,
  PARTS,
  rostersIn,
  tenantsOf,
} from './reply.ts';
import { rosterKey, tenancy, tenantKey } from './repository.ts';

const SUBJECT = 'Tenants Center';

/** In ON-DEMAND mode they are read each time they are shown, however recent they are. */
const renewOptions = (): RenewOptions => ({
  always: true,
  isAskedFor: getPMO().syncMode === 'ON-DEMAND',
});

export function renewRoster(buildingId: string): Promise<void> {
  return renewList(
    rosterKey(buildingId),
    async (run) => {
      const { value: rosters } = await run.read(
        ask({
          countsOnly: 1,
          showContacts: 0,
          showDocs: 0,
          showQuickAlerts: 0,
          id_site: buildingId,
        }),
        SUBJECT,
        rostersIn,
      );
      const tenants = tenantsOf(rosters, buildingId);
      if (!(await shouldStoreRoster(run, buildingId, tenants)) || !tenants) return;
      await run.store(eachUnlessWritten(await keepRoster(tenants, buildingId)));
    },
    renewOptions(),
  );
}

const readKey = (tenantId: string, buildingId: string) =>
  tenantKey('tenantContacts', tenantId, buildingId);

/** Call it after a change has reached the server: the tenant's stored data may lack it. */
export function invalidateTenant(tenantId: string, buildingId: string): void {
  invalidateLists(readKey(tenantId, buildingId));
}

/** The server may leave out the list of work orders once the last one is closed. */
async function withOrders(run: Run, tenant: Fields, buildingId: string): Promise<Fields> {
  const tenantId = id(tenant['id']);
  const workOrders = list(tenant['workOrders'], record);
  const sign = isList(tenant['workOrders']) ? 'sent' : '';
  const isTaken = await shouldStoreList(
    run,
    { rows: workOrders, sign },
    {
      hasRows: async () => (await tenancy(tenantId, buildingId).read()).workOrders.length > 0,
      unsigned: tenantKey('tenantWO', tenantId, buildingId),
    },
  );
  return isTaken ? { ...tenant, workOrders } : tenant;
}

export function renewTenant(tenantId: string, buildingId: string): Promise<void> {
  return renewList(
    readKey(tenantId, buildingId),
    async (run) => {
      const readAt = Date.now();
      const { value: tenants } = await run.read(
        ask({
          id_site: buildingId,
          tnt: tenantId,
          showAlerts: 1,
          showContacts: 1,
          showWorkOrders: 1,
          showCois: 1,
          showLeases: 1,
          showDocs: 1,
        }),
        SUBJECT,
        (fields) => rostersIn(fields)?.flatMap((building) => building.tenants ?? []),
      );
      const sent = tenants.find((one) => id(one['id']) === tenantId);
      if (!sent) return;
      const tenant = await withOrders(run, sent, buildingId);
      const parts = PARTS.flatMap((part) => keepPart(part, tenant, buildingId));
      const hasPhotos = isList(tenant['documents']);
      const listed = hasPhotos
        ? await removeListedPhotos([photoOwner(tenantId, buildingId)], readAt)
        : [];
      await run.store(eachUnlessWritten(parts), () => listed);
    },
    renewOptions(),
  );
}
