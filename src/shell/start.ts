/** Registers the shell's pages and shows the first one: the log-in page or the main menu. */
import { nalert } from '../kit/dialogs.ts';
import { replaceDamaged } from '../core/queue/lost-values.ts';
import { loadConfig } from '../core/session/config.ts';
import { restoreEndpoint } from '../core/session/endpoint.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { device } from '../device/bridge.ts';
import { restoreDrafts } from '../kit/drafts.ts';
import { lazyModulesLoaded } from '../kit/lazy-modules.ts';
import { registerPages, resetTo } from '../kit/pages.ts';
import { registerTabs } from '../kit/tabs.ts';
import { enter } from './login/coming-and-going.ts';
import * as loginPage from './login/login-page.ts';
import { lastLogin } from './login/login.ts';
import * as menuPage from './menu/menu-page.ts';
import { followSettings } from './settings/settings.ts';

const NOT_STARTED =
  'Vantro could not start. It needs a connection the first time, and room to keep your work on this device.\nPress OK to try again.';

export async function startShell(): Promise<void> {
  registerPages({
    // Every start leads to one of these.
    pageLogin: async () => loginPage,
    pageMenu: async () => menuPage,
    pageBrowseMap: () => import('./map/browse-map-page.ts'),
    pageMyTasks: () => import('./inbox/my-tasks-page.ts'),
    pageMyMessages: () => import('./inbox/my-messages-page.ts'),
    pageSettings: () => import('./settings/settings-page.ts'),
    pageActivities: () => import('./logs/activities-page.ts'),
    pageQueueList: () => import('./logs/queue-list-page.ts'),
    pageTransactionDetails: () => import('./logs/transaction-details-page.ts'),
    pageBckgActions: () => import('./logs/bckg-actions-page.ts'),
    pageBckgActionsDetails: () => import('./logs/bckg-actions-details-page.ts'),
    pageInitSyncFailures: () => import('./logs/init-sync-failures-page.ts'),
    pageInitSyncFailuresDetails: () => import('./logs/init-sync-failures-details-page.ts'),
  });
  registerTabs(
    { id: 'mainTileMenuMain', page: 'pageMenu', label: 'Menu', icon: 'home' },
    {
      id: 'mainTileMenuTasks',
      page: 'pageMyTasks',
      label: 'Tasks',
      icon: 'clipboard',
      countId: 'myTasksCount',
    },
    {
      id: 'mainTileMenuMsgs',
      page: 'pageMyMessages',
      label: 'Messages',
      icon: 'message',
      countId: 'myMessagesCount',
    },
    { id: 'mainTileMenuSettings', page: 'pageSettings', label: 'Settings', icon: 'settings' },
  );
  void device.storage.whenCleared().then(() => nalert(STRINGS.DATA_CLEARED));
  try {
    const [last] = await Promise.all([
      lastLogin(),
      restoreEndpoint(),
      restoreDrafts(),
      replaceDamaged(),
      loadConfig().then(followSettings),
    ]);
    if (last) await enter(last, false);
    else await resetTo('pageLogin');
    await lazyModulesLoaded();
  } catch (error) {
    void nalert(NOT_STARTED).then(() => location.reload());
    throw error;
  }
}
