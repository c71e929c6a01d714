/**
 * The time stamps of the stored lists, by the server's clock. A poll sends them back to count what has
 * changed since.
 */
import { record, text } from '../../core/text/decode.ts';
import { getPMO } from '../../core/session/session.ts';
import type { StoreOps } from '../../core/store/store.ts';
import { Stored } from '../../core/store/stored.ts';
import { countDownloads } from '../counters.ts';
import type { ListName } from './lists.ts';

type Stamps = Readonly<Partial<Record<ListName, string>>>;

export const stamps = new Stored<Stamps>(
  () => `lastRefreshTimeFromServer${getPMO().id}`,
  (json) => Object.fromEntries(Object.entries(record(json)).map(([name, at]) => [name, text(at)])),
  {},
);

/**
 * Operations for the transaction that stores a list: its time stamp, and how many records are missing. If it came
 * without a time stamp, the last one stays: with none, the server would count everything as changed.
 */
export function upToDate(list: ListName, timestamp: string, missing = 0): StoreOps {
  return [
    stamps.updateOp((kept) => (timestamp ? { ...kept, [list]: timestamp } : kept)),
    countDownloads(getPMO().id, { [list]: missing }),
  ];
}
