/** Keeps the sites and photo galleries where the organization talks to its tenants. */
import { getReadReq } from '../core/requests/builders.ts';
import { readWhole } from '../sync/engine/meant.ts';
import type { Run } from '../sync/engine/run.ts';

export async function loadKelmira(run: Run): Promise<void> {
  run.progress('Loading Kelmira Data');
  const key = `kelmira_${run.session.id}_allBuildings`;
  const request = getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetKelmiraData' }, 'OBMBPM');
  const sent = await readWhole(run, { key, request, subject: 'Kelmira.' });
  if (sent) await run.store([[key, sent.text]]);
}
