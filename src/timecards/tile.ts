import { icon } from '../kit/views/icons.ts';
import type { Tile } from '../records/tiles.ts';

export const timeCardsTile: Tile = {
  name: 'timecards',
  allowed: ({ showTimeCards }) => showTimeCards,
  id: 'liTimeCards',
  label: 'Time Cards',
  icon: icon('timeCard'),
  badge: 'timecards',
};
