/** The page for a person of an incident. */
import type { OpenPage } from '../../kit/pages.ts';
import { entryForm } from './entry-form.ts';
import { PERSONS } from './kinds.ts';
import markup from './persons-page.html?raw';

export { markup };

export const pagePersonsLoaded = (opened: OpenPage<'pagePersons'>) =>
  void entryForm(PERSONS, opened);
