/** What is typed or taken for an inspection that was made here stays with its questions when it gets its number. */
import { keepKeys } from '../forms/client-keys.ts';
import type { Inspection } from './inspection.ts';

export const withKeys = (fresh: Inspection, before: Inspection): Inspection => ({
  ...fresh,
  headerQuestions: keepKeys(fresh.headerQuestions, before.headerQuestions),
  bodyQuestions: keepKeys(fresh.bodyQuestions, before.bodyQuestions),
});
