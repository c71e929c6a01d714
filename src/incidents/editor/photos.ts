/** Photos of an incident. Everybody who can open it may add some. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { Incident } from '../incident.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<Incident, Known> = { suffix: 'Inc', mayAdd: () => true };
