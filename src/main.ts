/** Starts the client: its device, the first page, then all modules. */
import './kit/translation.ts';
import { replaceLost } from './core/queue/lost-values.ts';
import { TABLES } from './core/store/database.ts';
import { openErrorLog } from './core/log/error-log.ts';
import { device, provide } from './device/bridge.ts';
import { webServices } from './device/web/services.ts';
import { setLazyModules } from './kit/lazy-modules.ts';
import { onTransition } from './kit/pages.ts';
import { registerTiles } from './records/tiles.ts';
import { receiveNotifications } from './shell/notifications/receive.ts';
import { startShell } from './shell/start.ts';
import { keepCurrent } from './updates.ts';
import { communicationTile } from './communication/tile.ts';
import { impairmentsTile } from './impairments/tile.ts';
import { incidentsTile } from './incidents/tile.ts';
import { inspectionsTile } from './inspections/tile.ts';
import { pmTasksTile } from './pmtasks/tile.ts';
import { tenantCenterTile } from './tenants/tile.ts';
import { timeCardsTile } from './timecards/tile.ts';
import { workOrdersTile } from './workorders/tile.ts';

const { currentScript } = document;

// Starts after the script's first run: until then the browser parses all of it again for each stack trace.
queueMicrotask(() => {
  // Says that the browser or the address won't do.
  if (document.getElementById('cannotStart')) return;
  provide(webServices({ database: 'client', tables: TABLES }));
  device.storage.onLost(Object.keys(TABLES), replaceLost);
  openErrorLog();
  if (import.meta.env.PROD) void keepCurrent((currentScript as HTMLScriptElement).src);

  const started = Promise.withResolvers<void>();
  receiveNotifications(started.promise);

  onTransition(() => document.getElementById('pageLoadingIndicatorOnStart')?.remove());

  registerTiles(
    workOrdersTile,
    pmTasksTile,
    incidentsTile,
    inspectionsTile,
    impairmentsTile,
    communicationTile,
    tenantCenterTile,
    timeCardsTile,
  );
  setLazyModules(async () => (await import('./all.ts')).registerAll());
  void startShell().then(started.resolve);
});
