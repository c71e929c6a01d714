/** Asks before closing a record with hours that were typed on its screen, but saved in another window since. */
import type { StoreOps } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { findOpenDraft, saveOnce } from '../../kit/drafts.ts';
import type { WorkSummary } from './work-summary.ts';

/**
 * Saves the closing with `work`, which also gets the removal of the hours' draft. False if the user doesn't want
 * to book these hours once more.
 */
export function saveHoursOnce(
  draftKey: string,
  { hours, labor }: WorkSummary,
  work: (removal: StoreOps) => Promise<unknown>,
): Promise<boolean> {
  const typed = hours || labor ? findOpenDraft(draftKey) : undefined;
  return saveOnce(typed ? [typed] : [], work, STRINGS.HOURS_ONCE_MORE);
}
