/** Makes the time card known to the rest of the client. */
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { registerModule } from '../records/modules.ts';
import { registerScreen } from '../records/screens.ts';
import { invalidateAfterSend, renewList } from '../sync/engine/fresh.ts';
import { loadTCards, renewTimeCard, rebaser } from './loaders.ts';
import { keyOf, timeCard } from './repository.ts';
import { timeCardsTile } from './tile.ts';

export function registerTimeCards(): void {
  registerPages({
    pageTimeCards: () => import('./calendar/time-cards-page.ts'),
    pageAddOtherTime: () => import('./calendar/add-other-time-page.ts'),
  });
  registerScreen('timecard', {
    key: keyOf,
    // All days are stored together.
    renew: () => renewList(timeCard.key, loadTCards, { always: true, isAskedFor: true }),
  });
  registerRebaser('timeCardsList', async () => rebaser);
  invalidateAfterSend(keyOf, () => timeCard.key);
  registerModule({
    tile: timeCardsTile,
    open: () => transition('pageTimeCards'),
    loaders: { loadTCards },
    renewOwn: renewTimeCard,
    refresh: { text: STRINGS.SYNC_T_CARDS, loaders: ['loadTCards'] },
  });
}
