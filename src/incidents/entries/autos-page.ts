/** The page for an auto of an incident. */
import type { OpenPage } from '../../kit/pages.ts';
import { entryForm } from './entry-form.ts';
import { AUTOS } from './kinds.ts';
import markup from './autos-page.html?raw';

export { markup };

export const pageAutosLoaded = (opened: OpenPage<'pageAutos'>) => void entryForm(AUTOS, opened);
