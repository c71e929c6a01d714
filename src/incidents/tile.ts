import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const incidentsTile: Tile = {
  name: 'incidents',
  allowed: ({ showIncidents }) => showIncidents,
  id: 'liIncidents',
  label: 'Incidents',
  icon: icon('warning'),
  badge: 'incidents',
};
