/** The page for an item of an incident. */
import type { OpenPage } from '../../kit/pages.ts';
import { entryForm } from './entry-form.ts';
import { ITEMS } from './kinds.ts';
import markup from './items-page.html?raw';

export { markup };

export const pageItemsLoaded = (opened: OpenPage<'pageItems'>) => void entryForm(ITEMS, opened);
