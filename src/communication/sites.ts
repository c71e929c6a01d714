/** The sites where the organization talks to its tenants, with their photo galleries. */
import { getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { Stored } from '../core/store/stored.ts';
import { canBeChosen, list, named, record } from '../core/text/decode.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { readRawList } from '../sync/engine/empty-lists.ts';
import type { Run } from '../sync/engine/run.ts';

export type TenantSite = ReturnType<typeof decodeSite>;

function decodeSite(value: unknown) {
  const { sitePwId, sitePwName, photoGalleries } = record(value);
  return {
    ...named({ id: sitePwId, name: sitePwName }),
    galleries: list(photoGalleries, named).filter(canBeChosen),
  } as const;
}

/** Undefined if they were never loaded. */
export const tenantSites = new Stored<readonly TenantSite[] | undefined>(
  () => `kelmira_${getPMO().id}_allBuildings`,
  (json) => list(record(json)['data'], decodeSite).filter(canBeChosen),
  undefined,
);

export async function loadKelmira(run: Run): Promise<void> {
  run.progress('Loading Kelmira Data');
  const { key } = tenantSites;
  const request = getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetKelmiraData' }, 'OBMBPM');
  const sent = await readRawList(run, { key, request, subject: 'Kelmira.', idName: 'sitePwId' });
  if (sent) await run.store([[key, sent.text]]);
}

/** Called whenever the menu page is shown, since the organization may just have got its first site. */
export function renewTenantSites(): Promise<void> {
  return renewList(tenantSites.key, loadKelmira, { always: true, isAskedFor: true });
}
