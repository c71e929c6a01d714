/**
 * Polls the server in ON-DEMAND mode: every few minutes it counts what has changed since the stored lists
 * were loaded. Only the counts are stored; the lists stay as they are until the user asks for a refresh.
 */
import { CONST } from '../../core/constants.ts';
import { logError } from '../../core/errors.ts';
import { elementsOf, record, type Fields } from '../../core/text/decode.ts';
import { encode, getReadReq } from '../../core/requests/builders.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { getPMO } from '../../core/session/session.ts';
import { commit } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { countDownloads } from '../counters.ts';
import { pause } from '../engine/pause.ts';
import { startRun } from '../engine/run.ts';
import { idsOf } from '../modules.ts';
import { IDS, LISTS, LISTS_WITH_IDS, type ListName } from './lists.ts';
import { stamps } from './stamps.ts';

const NAMES = Object.keys(LISTS) as ListName[];

export async function getServerUpdates(signal?: AbortSignal): Promise<void> {
  const { id: user, vendorEmployee } = getPMO();
  const sentStamps = await stamps.read();
  const siteIds = await idsOf('buildings');
  const times = NAMES.map((name) => [LISTS[name].stamp, sentStamps[name] ?? 0] as const);
  const ids = await Promise.all(
    LISTS_WITH_IDS.map(async (name) => [IDS[name], await idsOf(name)] as const),
  );
  const { url } = getReadReq({
    qorBT: 'OB',
    json: 'T',
    subTT: 'GetUpdates',
    siteIds,
    ...Object.fromEntries<string | number>(times),
  });
  const request = { method: 'POST', url, data: encode(Object.fromEntries(ids)) } as const;
  const { value: changed } = await startRun(
    'poll',
    (run) => run.read(request, 'Updates.', decodeCounts),
    signal ? { signal } : {},
  );
  // Vendors have no unassigned work orders.
  if (vendorEmployee) changed.workorders_unassigned = 0;

  await tryStore(
    commit([
      stamps.updateOp((current) => {
        // A list that was stored while the server counted is newer than its count.
        for (const name of NAMES) if (current[name] !== sentStamps[name]) delete changed[name];
        return current;
      }),
      countDownloads(user, changed),
    ]),
  );
}

/** Polls once in every interval until the signal aborts, also after failures. Polls never overlap. */
export async function poll(signal: AbortSignal): Promise<void> {
  const interval = Math.max(getPMO().pollingInterval, 1) * CONST.ONE_MINUTE;
  let wait = interval;
  while (!signal.aborted) {
    try {
      await pause(wait, signal);
      const started = performance.now();
      await getServerUpdates(signal).finally(() => {
        // A slow server is polled less often.
        wait = interval + performance.now() - started;
      });
    } catch (error) {
      const isFailure = error instanceof RequestFailure;
      // A phone that has just woken up is online only a moment later.
      if (isFailure && error.reason === 'offline') wait = CONST.HALF_MINUTE;
      if (!signal.aborted && !isFailure) logError(error);
    }
  }
}

/** A list that is missing in the reply keeps its last count. */
function decodeCounts({ data }: Fields): Partial<Record<ListName, number>> | undefined {
  if (!data) return undefined;
  const counts: Partial<Record<ListName, number>> = {};
  for (const name of NAMES) {
    const changed = elementsOf(record(record(data)[LISTS[name].changed])['list']);
    if (changed) counts[name] = changed.length;
  }
  return counts;
}
