import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const tenantCenterTile: Tile = {
  name: 'tenantcenter',
  allowed: ({ showTenantComm }) => showTenantComm,
  id: 'liTenantCenter',
  label: 'Tenant Center',
  icon: icon('people'),
  badge: 'tenantcenter',
};
