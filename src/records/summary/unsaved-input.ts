/** What was typed in a record and not saved there doesn't go along when the record ends or is handed on. */
import { agreesToLose } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { storedUnder } from '../../core/store/store.ts';
import { hasUnsavedInput, storeKeyOf } from '../../kit/drafts.ts';

/** True when there is no such input, or the user goes on without it; `sent` are the drafts that go along. */
export async function agreesToLeaveInput(
  draftKey: string,
  sent: readonly string[],
): Promise<boolean> {
  const goAlong = sent.map(storeKeyOf);
  const ofRecord = storeKeyOf(`${draftKey}_`);
  const isLeft = (key: string) => key.startsWith(ofRecord) && !goAlong.includes(key);
  return (
    !(hasUnsavedInput(isLeft) || (await isPhotoLeft(ofRecord))) ||
    (await agreesToLose(STRINGS.PREV_DATA_LOST))
  );
}

/** Photos that are not saved yet are shown only where others are added. */
async function isPhotoLeft(ofRecord: string): Promise<boolean> {
  for await (const kept of storedUnder(ofRecord)) {
    if ([...kept.keys()].some((key) => key.startsWith(`${ofRecord}photo`))) return true;
  }
  return false;
}
