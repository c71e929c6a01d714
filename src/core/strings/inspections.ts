/** What the screens of inspections say. */
export const INSPECTIONS = {
  // An inspection can't be shown, or its sections can't.
  INSP_NOT_AVAILABLE: 'Sorry, this inspection is not available',
  SECTION_NOT_LOADED:
    'Sorry! Section questions are not loaded yet. Please go back to Inspections List and download all data first.',

  // A new one.
  SELECT_TEMPLATE: 'Please select a template',
  ENTER_INSP_NAME: 'Please enter an inspection name',
  IS_ONLY_ONLINE: ' is only available online',
  TEN_INSP_NOT_AVAILABLE_FOR_BUILDING: 'Tenant inspection is not available for this building',
  INSP_CREATED: 'Inspection created',
  INSP_CREATED_REFRESH_DATA:
    'A new inspection has been created. To access, go to the inspection list and refresh your data.',
} as const;
