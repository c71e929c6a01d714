/** Makes impairments known to the rest of the client. */
import { registerRebaser } from '../core/queue/sending/rebase.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { registerModule } from '../records/modules.ts';
import { registerScreen } from '../records/screens.ts';
import { sayAssigned, tileSummary } from '../records/tile-summary.ts';
import { invalidateAfterSend, renewList } from '../sync/engine/fresh.ts';
import { loadImpairments, loadImpairmentTypes, rebaser } from './loaders.ts';
import { impairments, impairmentsList, isMine, reopen } from './repository.ts';
import { impairmentsTile } from './tile.ts';

export function registerImpairments(): void {
  registerPages({
    pageImpairments: () => import('./list/impairments-page.ts'),
    pageImpairmentCreate: () => import('./create/impairment-create-page.ts'),
    pageImpairmentEdit: () => import('./editor/impairment-edit-page.ts'),
  });
  registerScreen('imp', {
    key: impairments.key,
    // The server doesn't send single ones.
    renew: () =>
      renewList(impairmentsList.key, loadImpairments, { always: true, isAskedFor: true }),
    reopen,
  });
  registerRebaser('impairment', async () => rebaser);
  invalidateAfterSend(impairments.key, () => impairmentsList.key);
  registerModule({
    tile: impairmentsTile,
    summary: tileSummary(impairmentsList, (all) => sayAssigned(all.filter(isMine))),
    open: () => transition('pageImpairments'),
    loaders: { loadImpairments, loadImpairmentTypes },
    refresh: { text: STRINGS.SYNC_IMP, loaders: ['loadImpairments'] },
    lists: { impairments: () => impairmentsList.ids() },
  });
}
