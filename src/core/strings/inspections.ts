/** What the screens of inspections say. */
export const INSPECTIONS = {
  // An inspection can't be shown, or its sections can't.
  INSP_NOT_AVAILABLE: 'Sorry, this inspection is not available',
  SECTION_NOT_LOADED:
    'Sorry! Section questions are not loaded yet. Please go back to Inspections List and download all data first.',
} as const;
