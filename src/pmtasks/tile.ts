import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const pmTasksTile: Tile = {
  name: 'pms',
  allowed: ({ showPM }) => showPM,
  id: 'liPMs',
  label: 'Preventive Maintenance',
  icon: icon('plan'),
  badge: 'pms',
};
