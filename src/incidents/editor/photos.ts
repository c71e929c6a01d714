/** Photos of an incident: added by whoever has it open. */
import type { RecordPhotos } from '../../photos/files-section.ts';
import type { Incident } from '../incident.ts';
import type { Known } from './section.ts';

export const PHOTOS: RecordPhotos<Incident, Known> = { suffix: 'Inc', mayAdd: () => true };
