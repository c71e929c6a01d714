/** Starts the client: the device it runs on, the deployment's settings, then its first page. */
import { loadConfig } from './core/config.ts';
import { TABLES } from './core/database.ts';
import { openErrorLog } from './core/error-log.ts';
import { provide } from './device/bridge.ts';
import { webServices } from './device/web/services.ts';
import { registerPages, resetTo } from './kit/pages.ts';
import { keepCurrent } from './updates.ts';

provide(webServices({ database: 'vantro', tables: TABLES }));
openErrorLog();
if (import.meta.env.PROD) void keepCurrent(() => false);

await loadConfig();

registerPages({ pageStart: () => import('./start-page.ts') });
await resetTo('pageStart');
document.getElementById('pageLoadingIndicatorOnStart')!.remove();
