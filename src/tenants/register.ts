/** Makes the tenant center's data known to what loads them. */
import { registerTenantRemoval } from '../buildings/load-tenants.ts';
import { registerBelongings } from '../buildings/loaders.ts';
import { registerData } from '../sync/modules.ts';
import { filesOfTenants } from './files.ts';
import { loadTenants } from './load-tenant-center.ts';
import { removeTenant, rosterKeys } from './repository.ts';

export function registerTenants(): void {
  registerData({
    allowed: ({ showTenantComm, vendorEmployee }) => showTenantComm && !vendorEmployee,
    loaders: { loadTenants },
    files: filesOfTenants,
  });
  registerBelongings(rosterKeys);
  registerTenantRemoval(removeTenant);
}
