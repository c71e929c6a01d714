/** Photos of a work order: added by whoever may work on it. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { WorkOrder } from '../work-order.ts';
import { offersOf } from './offers.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<WorkOrder, Known> = {
  suffix: 'WO',
  mayAdd: (scene) => offersOf(scene).photos,
};
