/** Makes the tenant center known to the rest of the client. */
import { registerTenantRemoval } from '../buildings/load-tenants.ts';
import { isOneBuildingUser } from '../buildings/buildings.ts';
import { registerBelongings } from '../buildings/loaders.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { registerPages, transition } from '../kit/pages.ts';
import { registerModule } from '../records/modules.ts';
import { filesOfTenants } from './files.ts';
import { loadTenants } from './load-tenant-center.ts';
import { removeTenant, rosterKeys } from './repository.ts';
import { rosterBuilding } from './roster/view.ts';
import { tenantCenterTile } from './tile.ts';

export function registerTenants(): void {
  registerPages({
    pageTenantRosterBuildingSelect: () => import('./roster/tenant-roster-building-select-page.ts'),
    pageTenantRoster: () => import('./roster/tenant-roster-page.ts'),
    pageTenantDetails: () => import('./details/tenant-details-page.ts'),
    pageTakeNote: () => import('./details/take-note-page.ts'),
    pageTenantCoi: () => import('./papers/tenant-coi-page.ts'),
    pageTenantLease: () => import('./papers/tenant-lease-page.ts'),
  });
  registerModule({
    tile: tenantCenterTile,
    async open() {
      const isChosen = (await rosterBuilding()) !== '' || (await isOneBuildingUser());
      await transition(isChosen ? 'pageTenantRoster' : 'pageTenantRosterBuildingSelect');
    },
    loaders: { loadTenants },
    // Its screens read their data themselves.
    refresh: { text: STRINGS.SYNC_TEN_CENT, loaders: [] },
    otherFiles: filesOfTenants,
  });
  registerBelongings(rosterKeys);
  registerTenantRemoval(removeTenant);
}
