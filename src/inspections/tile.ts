import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const inspectionsTile: Tile = {
  name: 'inspections',
  allowed: ({ showInspections }) => showInspections,
  id: 'liInspections',
  label: 'Inspections',
  icon: icon('clipboard'),
  badge: 'inspections',
};
