import { pushPage, type Stop } from '../../kit/pages.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import type { ModuleName } from '../../sync/modules.ts';

/** Opens a record from a list of its module. Who refreshes on demand is first asked about newer data. */
export async function openRow(module: ModuleName, page: Stop, signal: AbortSignal): Promise<void> {
  await checkForServerUpdates(module);
  // That may take a while, and they may have gone elsewhere.
  if (!signal.aborted) await pushPage(page);
}
