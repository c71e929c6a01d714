/** Loads what labor and material cost in each building. Only changed buildings are read. */
import { getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { getKV } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { isList, list, record } from '../core/text/decode.ts';
import { listIn } from '../sync/engine/empty-lists.ts';
import { keptList } from '../sync/engine/kept-list.ts';
import { loadList, type ListSource, type Row } from '../sync/engine/load-list.ts';
import type { Run } from '../sync/engine/run.ts';
import { chargesKey } from './charges.ts';
import { decodeBuildingCode } from './loaders.ts';

const CHARGES: ListSource<Row> = {
  ...keptList(
    () => `GetPMOEmployeeChargesUpdates${getPMO().id}`,
    decodeBuildingCode,
    async (buildingId) => [chargesKey(buildingId)],
  ),
  request: () => getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetPMOEmployeeChargesUpdates' }),
  subject: 'PMO Charges Update.',
  doing: 'Loading Charges for building',
  recordKey: chargesKey,
  async load({ id, code }, run) {
    const { data: known } = record(decodeJSON(await getKV(chargesKey(id))));
    const hasCharges = list(known, record).length > 0;
    const { text } = await run.read(
      getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetPMOEmployeeCharges', id_site: id }),
      `Building Charges for ${id}`,
      // There may be none: then those of the building count. Known ones aren't removed for a reply without the list.
      (fields) =>
        hasCharges && !isList(fields['data']) ? undefined : listIn(fields, 'data')?.rows,
    );
    return [[chargesKey(id), text, code]];
  },
};

export const getPMOEmployeeChargesUpdates = (run: Run) => loadList(run, CHARGES);
