import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const impairmentsTile: Tile = {
  name: 'impairments',
  allowed: ({ showImpairments, vendorEmployee }) => showImpairments && !vendorEmployee,
  id: 'liImpairments',
  label: 'Impairments',
  icon: icon('impairment'),
  badge: 'impairments',
};
