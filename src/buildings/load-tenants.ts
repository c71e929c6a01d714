/** Loads the tenants of each building. The server has a change code for each building's tenants. */
import { getReadReq } from '../core/requests/builders.ts';
import { eachUnlessWritten } from '../core/reads/reads.ts';
import { getChangeCodes } from '../core/store/change-codes.ts';
import { getKV, getKVs, type StoreOps } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { isList, list, named, record, type Fields } from '../core/text/decode.ts';
import { listIn } from '../sync/engine/empty-lists.ts';
import { loadRecords, type RecordSource, type Row } from '../sync/engine/load-list.ts';
import type { Run } from '../sync/engine/run.ts';
import { buildingUpdates, decodeBuildingCode } from './loaders.ts';
import { allTenantsKey, namesKey, tenantsKey } from './tenants.ts';

type Removal = (tenantId: string, buildingId: string) => StoreOps;
const removals: Removal[] = [];

/** Modules register here how to remove what they store of a tenant who has left the building. */
export function registerTenantRemoval(removal: Removal): void {
  removals.push(removal);
}

const ask = (subTT: string, buildingId: string) =>
  getReadReq({ qorBT: 'OB', json: 'T', subTT, deep: 0, id_site: buildingId });

const TENANTS: RecordSource<Row> = {
  doing: 'Loading tenants for building',
  recordKey: tenantsKey,
  async load({ id: buildingId, code }, run) {
    const before = list(decodeJSON(await getKV(namesKey(buildingId))), named);
    const { value } = await run.read(
      ask('GetBuildingTenantList', buildingId),
      `Tenants for Building ${buildingId}`,
      (fields) => tenantsIn(fields, before.length === 0),
    );
    const { tenants, wasSent } = value;
    const names = tenants.map((tenant) => ({ name: tenant['name'], id: tenant['id'] }));
    const present = new Set(list(names, named).map((tenant) => tenant.id));
    const departed = before.filter((tenant) => !present.has(tenant.id));
    return eachUnlessWritten([
      [tenantsKey(buildingId), JSON.stringify(tenants), wasSent ? code : ''],
      [namesKey(buildingId), JSON.stringify(names)],
      ...departed.flatMap(({ id }) => removals.flatMap((removal) => removal(id, buildingId))),
    ]);
  },
};

/**
 * A building without tenants may come without the list, or not at all. Known tenants aren't removed for that,
 * and the next load asks again.
 */
function tenantsIn({ data }: Fields, mayLackList: boolean) {
  const [building] = list(data, record);
  const tenants = building?.['tenants'];
  if (isList(tenants)) return { tenants: list(tenants, record), wasSent: true };
  return mayLackList && !tenants ? { tenants: [], wasSent: false } : undefined;
}

export async function loadBuildingsTenants(run: Run): Promise<void> {
  const { rows: buildings } = await buildingUpdates(run);
  const changes: Row[] = [];
  await run.each('Get tenants updates', buildings, async ({ id }) => {
    const { value } = await run.read(
      ask('GetBuildingTenantUpdates', id),
      `Buildings Update ${id}`,
      (fields) => {
        const sent = listIn(fields, 'data');
        // Where there are no tenants, there may be no code either.
        return sent && { code: list(sent.rows, decodeBuildingCode)[0]?.code ?? '' };
      },
    );
    changes.push({ id, code: value.code });
  });
  await loadRecords(run, changes, TENANTS);
  await joinNames(run, buildings);
}

/** Stores the names of all tenants by building, if those of any building have changed. */
async function joinNames(run: Run, buildings: readonly Row[]): Promise<void> {
  const ids = buildings.map(({ id }) => id);
  const [joined, ...codes] = await getChangeCodes([allTenantsKey(), ...ids.map(tenantsKey)]);
  const code = ids.map((id, index) => `${id} ${codes[index] ?? ''}`).join();
  if (joined === code) return;
  run.progress('Caching tenants list');
  const texts = await getKVs(ids.map(namesKey));
  // Each text is JSON already.
  const all = ids.map((id, index) => `${JSON.stringify(id)}:${texts[index] ?? '[]'}`);
  await run.store([[allTenantsKey(), `{${all.join()}}`, code]]);
}
