/** Asks before closing or reassigning a record with unsaved input, which isn't sent with that. */
import { agreesToLose } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { storedUnder } from '../../core/store/store.ts';
import { hasUnsavedInput, storeKeyOf } from '../../kit/drafts.ts';

/** True if there is no such input, or the user goes on without it. The drafts in `sent` don't count. */
export async function agreesToLeaveInput(
  draftKey: string,
  sent: readonly string[],
): Promise<boolean> {
  const sentKeys = sent.map(storeKeyOf);
  const ofRecord = storeKeyOf(`${draftKey}_`);
  const isNotSent = (key: string) => key.startsWith(ofRecord) && !sentKeys.includes(key);
  return (
    !(hasUnsavedInput(isNotSent) || (await hasUnsavedPhoto(ofRecord))) ||
    (await agreesToLose(STRINGS.PREV_DATA_LOST))
  );
}

/** The drafts of photos are open only on the page that adds them, so they are looked up in the store. */
async function hasUnsavedPhoto(ofRecord: string): Promise<boolean> {
  for await (const kept of storedUnder(ofRecord)) {
    if ([...kept.keys()].some((key) => key.startsWith(`${ofRecord}photo`))) return true;
  }
  return false;
}
