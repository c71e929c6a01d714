/** What the screens of equipment and of scanned codes say. */
export const EQUIPMENT = {
  // Looking for it.
  NEED_CON_FOR_EQ_REC_FOR_BUILDING: 'Go online to download equipment records for this building',
  NEED_CON_FOR_EQ_REC: 'You must be online to download equipment records',
  NO_EQ_REC_REVIEW_SEARCH: 'No equipment records found.\nPlease review your search criteria.',
  SEARCH_UNAVAILABLE2: 'You have pending transactions, please refresh your data',
  NO_EQ_REC_REFRESH:
    'Equipment record is not available. Would you like to refresh your equipment records?',

  // Its record.
  NAME_REQUIRED: 'Name is required',
  SUITE_REQUIRED: 'Suite is required.',
  CHANGES_SAVED: 'Changes saved.',
  RECORD_ADDED: 'Record added.',
  DELETE_EQUIPMENT: 'Are you sure you want to delete this equipment record?',
  EQ_DELETED: 'Equipment record deleted.',
  NO_TASKS_FOR_EQ: 'There are no tasks associated to this piece of equipment.',
  QR_CODES: 'QR Codes',
  NO_QR_CODES: 'No QR Codes on Record',

  // Its organization's own fields.
  RESPONSE_FOR_QUESTION: 'Response for question ',
  IN: ' in ',
  SECTION: ' section',
  IS_INVALID: ' is invalid',

  // Its tasks.
  FIRE_TASK: 'Would you like to fire this task now?',
  TASK_AFTER_REFRESH: 'Task will be available in the Open Tasks list after a data refresh',
  NO_HISTORY: 'No history data',

  // Its codes, and those on doors.
  QR_ADDED: 'QR code has been added to the equipment record.',
  QR_DELETED: 'QR Codes have been deleted.',
  QR_WAITS:
    'The code that you have scanned before is not added yet. Please go back and add it first.',
  QR_ASSIGNED: 'This QR Code is already assigned to an equipment record.',
  QR_REGISTERED: 'Code is already registered in the system',
  NO_EQ_FOR_BUILDING: "You don't have access to equipment records for this building.",
  NO_CODE_FOR_BUILDING: "You don't have access to Code in this building.",
} as const;
