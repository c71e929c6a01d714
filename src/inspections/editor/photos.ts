/** Photos of an inspection as a whole. Everybody who can open it may add some. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { Inspection } from '../inspection.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<Inspection, Known> = { suffix: 'Insp', mayAdd: () => true };
