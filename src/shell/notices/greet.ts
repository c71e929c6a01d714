/** What the user is asked at the main menu, after a log-in that the server has accepted. */
import { currentPage, onTransition } from '../../kit/pages.ts';
import { askForRating } from './rating.ts';
import { offerUpgrade } from './upgrade.ts';

/** The stays whose user is still to be asked, or is being asked. */
const greeted = new WeakSet<AbortSignal>();

/** Once the menu is on screen: nobody is disturbed at their work. */
export async function greet(stay: AbortSignal): Promise<void> {
  if (greeted.has(stay)) return;
  greeted.add(stay);
  await menuShown(stay);
  if (!(await offerUpgrade())) await askForRating();
  greeted.delete(stay);
}

/** Never done when the user leaves before. */
function menuShown(stay: AbortSignal): Promise<void> {
  if (currentPage() === 'pageMenu') return Promise.resolve();
  return new Promise((resolve) => {
    const shown = new AbortController();
    onTransition(
      (page) => {
        if (page !== 'pageMenu') return;
        shown.abort();
        resolve();
      },
      AbortSignal.any([stay, shown.signal]),
    );
  });
}
