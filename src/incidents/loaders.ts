/** Loads incidents, for the loads and for the screens alike: all of them, or a single one. */
import { buildingIds } from '../buildings/loaders.ts';
import { getReadReq } from '../core/requests/builders.ts';
import { readRecord, singleRecords } from '../records/cache/single-record.ts';
import { listWithRecords, type RowWithRecord } from '../records/cache/with-records.ts';
import { serviceRequestRebaser } from '../records/rebaser.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { loadList, type ListSource } from '../sync/engine/load-list.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { decodeIncident, decodeRow, type IncidentRow } from './incident.ts';
import { allIncidents, incidents } from './repository.ts';

const INCIDENTS = { qorBT: 'OB', json: 'T', subTT: 'IncidentList' };

const ofBuildings = (siteIds: readonly string[]): ListSource<RowWithRecord<IncidentRow>> => ({
  ...listWithRecords(incidents, allIncidents, { decode: decodeIncident, decodeRow }),
  subject: 'Incidents.',
  doing: 'Loading Incident',
  request: () => getReadReq({ ...INCIDENTS, siteIds }),
  seen: ({ timestamp }, missing) => upToDate('incidents', timestamp, missing),
});

export async function loadIncidents(run: Run): Promise<void> {
  await loadList(run, ofBuildings(await buildingIds(run)));
}

export function renewIncidents(): Promise<void> {
  return renewList(allIncidents.key, loadIncidents);
}

export async function reloadIncidents(signal: AbortSignal, watcher: Watcher): Promise<void> {
  await startRun('reload', loadIncidents, { signal, watcher });
}

export const rebaser = serviceRequestRebaser(incidents, INCIDENTS);

export const { renew: renewIncident, find: findIncident } = singleRecords(
  incidents,
  async (run, id, timeout) => {
    const [incident] = await readRecord(run, id, {
      parameters: INCIDENTS,
      decode: decodeIncident,
      subject: 'Incident',
      timeout,
    });
    return [incident];
  },
);
