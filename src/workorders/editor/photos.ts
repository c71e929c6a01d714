/** Who may add photos to a work order, and what the first photo's position is used for. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { WorkOrder } from '../work-order.ts';
import { takePosition } from './changes.ts';
import { offersOf } from './offers.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<WorkOrder, Known> = {
  suffix: 'WO',
  mayAdd: (props) => offersOf(props).photos,
  // The first photo with a position gives the order its own.
  locate: (order, position) => (order.implLatitude ? [] : [takePosition(position)]),
};
