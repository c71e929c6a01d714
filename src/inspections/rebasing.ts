/** How the completion of an inspection goes together with what the server has by then. */
import type { Rebasing } from '../records/save.ts';
import { isOpen, sayClosed, type Inspection } from './inspection.ts';

export const REBASING: Rebasing<Inspection> = {
  fullParameters: {
    // A dynamic inspection is read without its questions.
    submitAnswersComplete: ({ status, isDynamicInspection }) => ({ status, isDynamicInspection }),
  },
  compareOnly: ['status', 'isDynamicInspection'],
  mustNotRepeat: () => true,
  conflict: (inspection, { base }) =>
    base && 'status' in base && !isOpen(inspection) ? { words: sayClosed(inspection) } : undefined,
};
