import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const communicationTile: Tile = {
  name: 'tenantcommunication',
  allowed: ({ showTenantComm }) => showTenantComm,
  id: 'liTenantCom',
  label: 'Tenant Communications',
  icon: icon('megaphone'),
  badge: 'tenantcommunications',
};
