/** Photos of a work order: added by whoever may work on it. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { WorkOrder } from '../work-order.ts';
import { takePosition } from './changes.ts';
import { offersOf } from './offers.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<WorkOrder, Known> = {
  suffix: 'WO',
  mayAdd: (props) => offersOf(props).photos,
  // The first one that has a place tells where the order is.
  locate: (order, position) => (order.implLatitude ? [] : [takePosition(position)]),
};
