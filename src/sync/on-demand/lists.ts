/**
 * The lists that the server is asked about while the client doesn't fetch them by itself: which
 * records the device has, and when the server answered each list that is stored.
 */
import { record, text } from '../../core/text/decode.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Steps } from '../../core/store/store.ts';
import { Stored } from '../../core/store/stored.ts';
import { countDownloads } from '../counters.ts';

/** In the order in which the server is asked. */
export const LISTS = {
  workorders: { stamp: 'wo_ts', ids: 'wo_ids', changed: 'WorkOrders' },
  workorders_unassigned: { stamp: 'unwo_ts', ids: 'unwo_ids', changed: 'UnassignedWorkOrders' },
  inspections: { stamp: 'insp_ts', ids: 'insp_ids', changed: 'Inspections' },
  incidents: { stamp: 'inc_ts', ids: 'inc_ids', changed: 'Incidents' },
  pms: { stamp: 'task_ts', ids: 'task_ids', changed: 'PMTask' },
  timecards: { stamp: 'tc_ts', changed: 'TimeCards' },
  impairments: { stamp: 'impair_ts', ids: 'impair_ids', changed: 'Impairment' },
} as const;

export type ListName = keyof typeof LISTS;
export type Stamps = Readonly<Partial<Record<ListName, string>>>;

export const stamps = new Stored<Stamps>(
  () => `lastRefreshTimeFromServer${getPMO().id}`,
  (json) => Object.fromEntries(Object.entries(record(json)).map(([name, at]) => [name, text(at)])),
  {},
);

/** Steps for the transaction that stores a list: it is the server's of that time, and nothing waits there. */
export function upToDate(list: ListName, timestamp: string): Steps {
  return [
    stamps.step((kept) => ({ ...kept, [list]: timestamp })),
    countDownloads(getPMO().id, { [list]: 0 }),
  ];
}

type Ids = () => Promise<readonly string[]>;
const readers = new Map<ListName | 'buildings', Ids>();

/** Modules tell here which records of a list are on the device. */
export function registerIds(registered: Readonly<Partial<Record<ListName | 'buildings', Ids>>>) {
  for (const [list, ids] of Object.entries(registered)) readers.set(list as ListName, ids);
}

export async function idsOf(list: ListName | 'buildings'): Promise<readonly string[]> {
  return (await readers.get(list)?.()) ?? [];
}
