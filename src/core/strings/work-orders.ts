/** What the work-order screens say. */
export const WORK_ORDERS = {
  // Captions of the details, in front of their values.
  REQUEST: 'REQUEST',
  STATUS: 'STATUS',
  SERVICE_LEVEL: 'SERVICE LEVEL',
  SUITE: 'SUITE',
  LOCATION: 'LOCATION',
  CONTACT: 'CONTACT',
  PHONE: 'PHONE',
  ASSIGNED_TO: 'ASSIGNED TO',
  ACKNOWLEDGED: 'ACKNOWLEDGED',
  DATE_CREATED: 'DATE CREATED',
  ISSUE_CATEGORY: 'ISSUE CATEGORY',
  ISSUE_TYPE: 'ISSUE TYPE',
  DETAILS: 'DETAILS',
  ADDIT_INFO: 'Additional Information',

  // Lines of the history while a change waits, and after it.
  ACK_PENDING: 'Acknowledged pending',
  ACK2_PENDING: 'Acknowledgement Pending',
  ARR_PENDING: 'Arrival Pending',
  PUT_TASK_ON_HOLD: 'Put task on hold pending',
  RESOLVED_HOLD_PENDNIG: 'Resolved hold pending',
  SHEDULED1: 'Scheduled for ',
  SHEDULED2: 'Scheduled Work Order',
  SET_FLAG_TO: 'Set flag to ',
  PENDING: ' pending',
  DETAILS_CHANGES_PENDING: 'Details changes pending',
  SAVE_PENDING: 'Save pending',
  FORM_DATA_PENDING: 'Pending form data',
  NEW_WO_CRT_PENDING: 'New Work Order created pending',
  GEO_STAMP_ADDED: 'Geolocation stamp added ',
  GEO_STAMP_CLEARED: 'Geolocation cleared ',

  // Where a work order is.
  NO_GEO_RECORD: 'Geolocation record is not available',
  NO_GPS: 'GPS signal is not available',
  NOT_ALLOWED_POSITION:
    'Vantro may not use your position. Please allow it in the settings of your phone or browser.',

  // A work order can't be shown, or not as it is.
  CANNOT_REQUEST_WO: 'The work order you requested could not be found.',

  // A new work order.
  SELECT_BUILDING: 'Please select a building',
  SELECT_TENANT: 'Please select a tenant',
  TENANT_MISSING: 'This tenant is not on this device yet.',
  SELECT_SUITE: 'Please select a suite',
  SELECT_CONTACT: 'Please select a contact',
  SELECT_ISSUE_TYPE: 'Please select an issue type',
  ENTER_DETAILS: 'Please enter the work order details',
  NO_WO_WITHOUT_SUITE:
    'SUITE field is required. Please contact your administrator if suites are missing.',

  // Forms and questions.
  INFO_BEFORE_CLOSING: 'Please provide the following information prior to closing this work order:',
  INFO_BEFORE_COMPLETE:
    'Please provide the following information prior to completing this work order:',
  RESOLVE_HOLD_FIRST:
    'This work order is on hold now. Resolve the hold first: what you have entered here stays.',
  LABOR_BEFORE_CLOSING: 'Labor must be added before closing this work order.',
  ANSWER_ALL_REQUIRED: 'Please answer all required questions',
  FILL_IN: 'Please fill in ',
  ITS_REQUIRED: '.\nIt is a required field.',
  QUESTION: 'Question ',
  IS_REQUIRED: ' is required',
  RESPONSE_FOR: 'Response for ',
  TOO_LONG: ' is too long',
  CAN_NOT_BE_LESS: ' cannot be less than ',
  CAN_NOT_BE_GREATER: ' cannot be greater than ',
  MUST_BE_NUMBER: ' must be a number',
  MUST_BE_VALID_NUM: ' must be a valid number',
  YOUR_INPUT: 'Your input for ',
  OOO_PROVIDE_NUM: ' is out of range.\nPlease provide a number from ',
  TO: ' to ',

  // Job costing.
  JOB_COST: 'JOB COST',
  JOB_CODES: 'JOB CODES',
  AMOUNT: 'AMOUNT',
  PROPERTY_ID: 'PROPERTY ID',
  ACCOUNT_NUMBER: 'ACCOUNT NUMBER',
  JOB_NUMBER: 'JOB NUMBER',
  COST_CODE: 'COST CODE',
  AMOUNT_IN_JOB_COST: 'Amount in Job Cost ',
  PROP_ID_JOB_COST: 'Property Id in Job Cost ',
  ACC_NUM_JOB_COST: 'Account Number in Job Cost ',
  COST_REQUIRED: 'Cost is required',
  COST_MUST_BE_VALID_NUM: 'Cost must be a valid number',
  COST_TYPE_REQUIRED: 'Cost Type is required',
  JOB_STATUS_REQUIRED: 'Job Status is required',
  DATE_CORRECT_FORMAT: 'Please enter date in the correct format: MM/DD/YYYY',
  AMOUNT_REQUIRED: 'Amount is required',
  AMOUNT_VALID_NUM: 'Amount must be a valid number',
  PROP_ID_REQUIRED: 'Property Id is required',
  ACC_NUM_REQUIRED: 'Account Number is required',
  SAVED_JOB_COST_DET_PENDING: 'Saved changes to Job costing detail pending',
  NEW_CODINGS_CRT: 'New Coding created',
  ADDED_CODINGS_PENDING: 'Added Codings pending',
  DEL_CODINGS_PENDING: 'Deleted Codings pending',

  // Material.
  MATERIAL_CATEGORY_REQUIRED: 'CATEGORY is required.\nPlease select category.',
  MATERIAL_NAME_REQUIRED: 'NAME is required.\nPlease enter a material name.',
  MATERIAL_COST_REQUIRED: 'COST is required.\nPlease enter a cost.',
  MATERIAL_COST_INVALID: 'COST field only accepts numeric characters',
  MATERIAL_NO_CREATE: 'You must be online to create a new material',
} as const;
