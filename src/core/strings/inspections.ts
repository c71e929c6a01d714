/** What the screens of inspections say. */
export const INSPECTIONS = {
  // An inspection can't be shown, or its sections can't.
  INSP_NOT_AVAILABLE: 'Sorry, this inspection is not available',
  SECTION_NOT_LOADED:
    'Sorry! Section questions are not loaded yet. Please go back to Inspections List and download all data first.',
  SECTION_BEHIND: 'A colleague’s answers are still on their way. Yours would replace them.',
  SECTION_GONE: 'This section is no longer part of the inspection.',

  UNCATEGORIZED: 'Uncategorized',

  // Answers, and what is missing of them.
  UPD_ANSW_PENDING: 'Updated answers pending',
  PASS_ALL_PENDING: 'Pass All pending',
  OTHERS_OPEN: 'Please answer the required questions of these sections first:',
  OTHERS_UNREAD: 'What colleagues have answered can’t be read at the moment.',
  NOTHING_TO_PASS: 'No question here is left to be answered with “Pass”.',
  OTHER_THAN_PASS: 'Some questions have other answers than “Pass”. Do you want to keep them?',
  INSP_COMPLETION_PENDING: 'Inspection completion pending',
  CANT_COMPLETE_INSP_WITHOUT_TIMER: 'A time is required to complete this inspection',
  INSP_AWAITS_BUILDING:
    'You can complete this inspection once the data of its building is here. It comes as soon as there is a network.',
  UPL_IMG_FOR_QUESTION: 'Upload image for this question',
  SAVE_WORK: "Save your work in '",
  SECTION_WITHOUT_NAME: 'Uncategotized',
  YOU_CAN_LOOSE_DATA: 'You will lose all unsaved changes. Would you like to proceed?',

  // A scanned place.
  QR_CODE_IS_NOT_ASSOCIATED_WITH_ANY_LOCATION:
    'The scanned code is not associated with any location.',
  QR_CODE_IS_NOT_ASSOCIATED_WITH_LOCATION_UNDER_CURRENT_INSPECTION:
    'The scanned code is not associated with the inspected location.',

  // A new one.
  SELECT_TEMPLATE: 'Please select a template',
  ENTER_INSP_NAME: 'Please enter an inspection name',
  IS_ONLY_ONLINE: ' is only available online',
  TEN_INSP_NOT_AVAILABLE_FOR_BUILDING: 'Tenant inspection is not available for this building',
  INSP_CREATED: 'Inspection created',
  INSP_CREATED_REFRESH_DATA:
    'A new inspection has been created. To access, go to the inspection list and refresh your data.',
} as const;
