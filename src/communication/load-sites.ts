/** Keeps the sites and photo galleries where the organization talks to its tenants. */
import { getReadReq } from '../core/requests/builders.ts';
import { list, record } from '../core/text/decode.ts';
import type { Run } from '../sync/engine/run.ts';

export async function loadKelmira(run: Run): Promise<void> {
  run.progress('Loading Kelmira Data');
  const { text } = await run.read(
    getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetKelmiraData' }, 'OBMBPM'),
    'Kelmira.',
    ({ data }) => (Array.isArray(data) ? list(data, record) : undefined),
  );
  await run.store([[`kelmira_${run.session.id}_allBuildings`, text]]);
}
