/** Photos of an inspection as a whole: added by whoever has it open. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { Inspection } from '../inspection.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<Inspection, Known> = { suffix: 'Insp', mayAdd: () => true };
