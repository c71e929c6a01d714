/** Everybody who has a PM task open may add photos to it. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { PMTask } from '../pm-task.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<PMTask, Known> = { suffix: 'PM', mayAdd: () => true };
