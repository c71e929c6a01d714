/**
 * After a month, asks the user to rate the client in the store that it came from: once, unless they want to
 * be reminded.
 */
import { CONST } from '../../core/constants.ts';
import { config } from '../../core/session/config.ts';
import { getKVs, setKV } from '../../core/store/store.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { confirm } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { device } from '../../device/bridge.ts';

/**
 * The store keys of the first log-in, the last "Remind me later", and whether the question is settled. They
 * belong to the device, not to a user.
 */
export const RATING_KEYS = ['dateStartedApp', 'remindPressedDate', 'rateNever'] as const;

const RATE = 1;
const LATER = 2;
const NO = 3;

export async function askForRating(): Promise<void> {
  const [started, reminded, never] = await getKVs(RATING_KEYS);
  if (!started) {
    await tryStore(setKV('dateStartedApp', Date.now()));
    return;
  }
  const due = reminded ? Number(reminded) + CONST.ONE_DAY : Number(started) + 30 * CONST.ONE_DAY;
  if (never || Date.now() < due) return;

  const { platform, fromStore } = await device.phone.facts();
  const page = config().storePages[platform];
  if (!fromStore || !page) return;
  const answer = await confirm(STRINGS.RATE_APP, STRINGS.RATE_APP_BUTTONS, STRINGS.RATE_APP_HDR);
  if (answer === LATER) await tryStore(setKV('remindPressedDate', Date.now()));
  if (answer === RATE || answer === NO) await tryStore(setKV('rateNever', true));
  if (answer === RATE) await device.links.open(page);
}
