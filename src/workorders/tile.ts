import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const workOrdersTile: Tile = {
  name: 'workorders',
  allowed: ({ showWO }) => showWO,
  id: 'liWorkOrders',
  label: 'Work Orders',
  icon: icon('wrench'),
  badge: 'workorders',
};
