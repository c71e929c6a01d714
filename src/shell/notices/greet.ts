/** What the user is asked at the main menu, after a log-in that the server has accepted. */
import { menuShown } from '../menu/menu-shown.ts';
import { askForRating } from './rating.ts';
import { offerUpgrade } from './upgrade.ts';

/** Log-ins whose user is still to be asked, or is being asked. */
const toGreet = new WeakSet<AbortSignal>();

/** Waits for the menu, so that nobody is disturbed at their work. */
export async function greet(stay: AbortSignal): Promise<void> {
  if (toGreet.has(stay)) return;
  toGreet.add(stay);
  await menuShown(stay);
  if (!(await offerUpgrade())) await askForRating();
  toGreet.delete(stay);
}
