/**
 * Offers a newer client if the server has named one at the log-in. A user who declines isn't asked again for
 * a week.
 */
import { CONST } from '../../core/constants.ts';
import { isRecent } from '../../core/recent.ts';
import { getPMO } from '../../core/session/session.ts';
import { getKV, setKV } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { confirm } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { integer } from '../../core/text/decode.ts';
import { device } from '../../device/bridge.ts';

const LATER = 1;
const DOWNLOAD = 2;

/** Answers whether the user was asked. */
export async function offerUpgrade(): Promise<boolean> {
  const { id, upgradeAvailable, upgradeMsg, upgradeLink } = getPMO();
  // Without a link nobody could follow the offer.
  if (!upgradeAvailable || !upgradeLink) return false;
  const remindedKey = `remindPressedDateNewVer_${id}`;
  const reminded = integer(await getKV(remindedKey));
  if (isRecent(reminded, 7 * CONST.ONE_DAY)) return false;
  const answer = await confirm(upgradeMsg, STRINGS.REMIND_DOWNLOAD_BUTTONS);
  if (answer === LATER) await tryStore(setKV(remindedKey, Date.now()));
  if (answer === DOWNLOAD) await device.links.open(upgradeLink);
  return true;
}
