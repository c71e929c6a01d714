/** What was typed in a record and not saved there doesn't go along when the record ends. */
import { confirm } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getKV } from '../../core/store/store.ts';
import { hasUnsavedInput, storeKeyOf } from '../../kit/drafts.ts';

const OK = 2;

/** True when there is no such input, or the user ends the record without it; `sent` are the drafts that go along. */
export async function mayEnd(draftKey: string, sent: readonly string[]): Promise<boolean> {
  const goAlong = sent.map(storeKeyOf);
  const ofRecord = storeKeyOf(`${draftKey}_`);
  const isLeft = (key: string) => key.startsWith(ofRecord) && !goAlong.includes(key);
  // It is shown only where photos are added.
  const isPhotoLeft = (await getKV(`${ofRecord}photo`)) !== '';
  return (
    !(hasUnsavedInput(isLeft) || isPhotoLeft) ||
    (await confirm(STRINGS.PREV_DATA_LOST, STRINGS.CANCEL_OK_BUTTONS)) === OK
  );
}
