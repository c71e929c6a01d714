/** Where an auto in an incident is entered. */
import type { Place } from '../../kit/pages.ts';
import { entryForm } from './entry-form.ts';
import { AUTOS } from './kinds.ts';
import markup from './autos-page.html?raw';

export { markup };

export const pageAutosLoaded = (place: Place<'pageAutos'>) => void entryForm(AUTOS, place);
