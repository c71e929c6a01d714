/** Asks before closing or handing over a record with unsaved input, which isn't sent with that. */
import { getKVs, type StoreOps } from '../../core/store/store.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';
import { agreesToLose } from '../../kit/dialogs.ts';
import { discardDraft, photosIn, removalOf, storeKeyOf, unsavedUnder } from '../../kit/drafts.ts';

/** Input that the user gives up with a record. If it stayed, it would be there again when the record returns. */
export interface GivenUp {
  /** Removes it in the transaction that closes the record or hands it over. */
  readonly removal: StoreOps;
  /** To be called after that transaction. */
  readonly discard: () => Promise<void>;
}

/** Undefined if the user would rather keep it. The drafts in `sent` don't count. */
export async function confirmInputLoss(
  draftKey: string,
  sent: readonly string[],
): Promise<GivenUp | undefined> {
  const unsaved = (await unsavedUnder(`${draftKey}_`)).filter((key) => !sent.includes(key));
  if (unsaved.length > 0 && !(await agreesToLose(STRINGS.PREV_DATA_LOST))) return undefined;
  const photos = photosIn(await getKVs(unsaved.map(storeKeyOf)));
  return {
    removal: removalOf(unsaved),
    async discard() {
      await Promise.all(unsaved.map(discardDraft));
      await device.files.remove(...photos);
    },
  };
}
