import { pushPage, type Stop } from '../../kit/pages.ts';
import { checkForServerUpdates } from '../../sync/on-demand/check.ts';
import type { ModuleName } from '../../sync/modules.ts';

/** Opens a record from a list. In ON-DEMAND mode the user is first asked whether to fetch newer data. */
export async function openRow(module: ModuleName, page: Stop, signal: AbortSignal): Promise<void> {
  await checkForServerUpdates(module);
  // The user may have left the list meanwhile.
  if (!signal.aborted) await pushPage(page);
}
