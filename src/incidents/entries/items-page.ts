/** Where an item in an incident is entered. */
import type { Place } from '../../kit/pages.ts';
import { entryForm } from './entry-form.ts';
import { ITEMS } from './kinds.ts';
import markup from './items-page.html?raw';

export { markup };

export const pageItemsLoaded = (place: Place<'pageItems'>) => void entryForm(ITEMS, place);
