/** Remembers which dynamic inspections the user has started on this phone: their button says "Continue". */
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { Stored } from '../core/store/stored.ts';
import { flag, id, list, record } from '../core/text/decode.ts';
import { lastingId, type Identified } from '../records/reference.ts';

const started = new Stored(
  () => `inspCache_${getPMO().id}`,
  (json) => ({
    data: list(record(json)['data'], (entry) => {
      const { inspId, started: isStarted } = record(entry);
      return { inspId: id(inspId), started: flag(isStarted) };
    }),
  }),
  { data: [] },
);

export const startedKey = () => started.key;

export async function isStarted(inspection: Identified): Promise<boolean> {
  const { data } = await started.read();
  return data.some((one) => one.started && one.inspId === lastingId(inspection));
}

/** Fails silently on a full disk: then the button still says "Start", and works all the same. */
export async function rememberStart(inspection: Identified): Promise<void> {
  if (await isStarted(inspection)) return;
  const entry = { inspId: lastingId(inspection), started: true };
  await tryStore(started.update(({ data }) => ({ data: [...data, entry] })));
}
