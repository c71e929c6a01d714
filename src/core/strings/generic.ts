/** What more than one part of the client says. Odd spellings are known to the users and stay. */
export const GENERIC = {
  // Titles and the one button of an alert.
  APP_NAME: 'Vantro',
  OK_BUTTON: 'OK',
  WHATS_NEW_BUTTON: "What's New!",
  RATE_APP_HDR: 'Rate Vantro',

  // Buttons in their order: a question answers with the number of the pressed one, from 1.
  CANCEL_OK_BUTTONS: ['Cancel', 'OK'],
  CANCEL_YES_BUTTONS: ['Cancel', 'Yes'],
  CANCEL_SAVE_BUTTONS: ['Cancel', 'Save'],
  CANCEL_WRITE_BUTTONS: ['Cancel', 'Write Name'],
  CANCEL_DELETE_BUTTONS: ['Cancel', 'Delete'],
  CANCEL_SEND_BUTTONS: ['Cancel', 'Send'],
  CANCEL_OPEN_BUTTONS: ['Cancel', 'Open'],
  CANCEL_REFRESH_BUTTONS: ['Cancel', 'Refresh'],
  CONTINUE_CANCEL_BUTTONS: ['Continue', 'Cancel'],
  KEEP_REPLACE_BUTTONS: ['Keep', 'Replace'],
  GO_ON_SHOW_BUTTONS: ['Go On', 'Show'],
  LATER_SHOW_BUTTONS: ['Later', 'Show'],
  DISCARD_SAVE_BUTTONS: ['Discard', 'Save'],
  REMIND_DOWNLOAD_BUTTONS: ['Remind me later', 'Download'],
  INGNORE_TRY_AGAIN_BUTTONS: ['Skip', 'Start over'],
  RATE_APP_BUTTONS: ['Rate Vantro', 'Remind me later', ' No Thanks'],
  CANCEL_ADD_CODE_LOC_EQ_BUTTONS: [
    'Add Code to Location Record',
    'Add Code to Equipment Record',
    'Cancel',
  ],
  CANCEL_ADD_CODE_EQ_BUTTONS_ONLY: ['Cancel', 'Add Code to Equipment Record'],

  // Log-in.
  LOGIN_WITH_NETWORK:
    'Offline mode cannot be accessed until an online sync has occurred.\nPlease check your internet connection and press "ok"',
  LOGIN_ERROR_TRY_AGAIN: 'Login unsuccessful. Please try again.',
  ERROR_TRY_AGAIN: 'An error occurred. Please try again.',
  MUST_LOGIN: 'You must log in',
  DATA_CLEARED:
    'This device has cleared the data of Vantro, with all changes that were not sent yet. Please log in to fetch your work again.',
  AUTH_AS: 'You must authenticate as ',
  WHILE_OFFLINE: ' while in offline mode.',
  HAS_LOGGED_IN: ' has logged in meanwhile, in another window.',
  PREV_USER_CHANGES2:
    'The previous user had changes which could not be synced.\nPlease go online or log in as ',
  CHANGES_ELSEWHERE:
    'Your unsent work for another organization is safe on this phone. It goes out after your next login there.',
  CHANGES_AT_OLD_ADDRESS:
    'Your earlier unsent work is safe on this phone. Please tell your office that it waits for a login at the server’s old address, ',
  LOG_OUT_OFFLINE: 'There is no network. Once logged out, you can log in again only with one.',
  AUTO_UPD: 'Turn on the Auto-update feature to ensure that you have the latest version of Vantro.',

  // Settings, queue and log screens.
  ENDPOINT: 'Endpoint : ',
  BUILT_ON: ' built on ',
  YOU_HAVE: 'You have ',
  TRANS_IN_QUEUE: ' transaction in the queue',
  MANY_TRANS_IN_QUEUE: ' transactions in the queue',
  WANT_TO_DELETE: 'Are you sure want to delete transaction #',
  NO_BCKG_ACT: 'No background activities',
  NO_INIT_SYNC_FAILURES: 'No Initial Sync Failures',

  // Changes that the server doesn't take.
  REFUSED: 'The server has refused:',
  REFUSED_STAYS:
    'Nothing is lost: it stays on this phone. You can have it sent once more, or delete it.',
  WEEK_WAITS: 'The week waits for that: it is not submitted.',
  DECIDED_SINCE: 'Not sent, since others have decided meanwhile:',
  DECIDE_AGAIN: 'It stays on this phone. You can have it sent all the same, or delete it.',
  OVERRULES: 'Sending yours would take that back.',
  MISSED_BY_END: 'You can enter it anew first, or go on without it.',
  LOST: 'This phone has lost what was not sent yet:',
  LOST_ENTER_AGAIN: 'It can’t be sent any more. Please enter it again.',
  SERVER_ERROR: 'The server answers with error ',
  NOT_SENT: 'It could not be sent.',
  TAKES_NONE:
    'The server takes no changes at the moment. Yours are safe on this phone. They are sent as soon as it does.',
  SEND_TO_CLOSED:
    'Do you want to send what you have entered all the same? Your summary becomes a comment.',
  GOES_WITH: 'It goes with another change:',
  WAITS_NO_MORE: 'It waits no more: the server has it, or it was deleted.',
  NEWER_TAKEN: 'You have sent a newer change since. Sending this one would take it back.',
  NEWER_TAKEN_OF_SOME: 'Some of this has been changed since. Sending it would take that back.',
  LATER_MESSAGE_SENT:
    'Tenants have got a later message of yours since. They would get this one after it.',
  TWICE_IF_ENTERED_ANEW: 'If you have entered this anew, it will be there twice.',

  // Network.
  NETWORK_REQUIRED: 'Network access required',
  REQUIRES_NETWORK: 'This function requires a network connection.',
  RELOAD_DATA_ONLINE:
    'You must be online to send and receive data. Please establish an online connection.',
  RELOAD_DATA_ONLINE2: 'You are in offline mode. Please go online to refresh your data.',
  FILTER_UNAVAILABLE: 'You have pending transactions, please refresh your data.',
  BAD_RESPONSE: 'Unexpected error. Please try again.',
  LIMIT_LOW: 'MDS server configured.  Limit too low.',

  // The first load and the later ones.
  WAIT_POPULATE_ACC: 'Please wait while we populate the initial data for your account.',
  WAIT_SYNC_PENDING: 'Please wait while we sync your pending transactions.',
  WAIT_UPGRADE: 'Please wait while your cache is updated.',
  UPGRADING: 'Upgrading Data...',
  MUST_ONLINE_UPGRADE:
    'You are in the offline mode. Please go online to finish the Vantro upgrade.',
  PENDING_TRANSCATION_PROBLEM:
    'Timeout syncing pending transactions. You can skip this step or check your connection and start over.',
  CANT_ACCES: 'Cannot access ',
  PROBLEM_ACCES: 'Problem accessing ',
  CHECK_NETWORK_CONN: ' \nPlease check your network connection.',
  NO_ROOM_FOR_DATA: 'This device has no room left for your data. Free some space and try again.',
  NOT_CURRENT_FULL:
    'This device has no room left, so your lists are not up to date: new work may be missing. Free some space.',
  BUILDING_CACHE_CORRUPTED: 'Building data failed to update properly. Please try again.',
  SYNC_UPLOADING: 'Uploading ',
  SYNC_NOT_TAKEN:
    'Your data is refreshed, but the server has not taken all of your changes. They are safe on this device and will be sent again.',
  SYNC_MISSED:
    'What you had of it stays, and the rest comes by itself. If it is still missing in a few minutes, please refresh again.',
  SYNC_WO: 'Downloading: Work Orders...',
  SYNC_PM: 'Downloading: PM Tasks...',
  SYNC_INSP: 'Downloading: Inspections...',
  SYNC_INC: 'Downloading: Incidents...',
  SYNC_IMP: 'Downloading: Impairments...',
  SYNC_EQ_MET: 'Downloading: Equipment Metadata...',
  SYNC_UDF: 'Downloading: UDF Layouts...',
  SYNC_T_CARDS: 'Downloading: Time Cards...',
  SYNC_TEN_CENT: 'Downloading: Tenant Center...',
  SYNC_KELMIRA: 'Downloading: Kelmira...',
  GENERAL_CODES: 'Downloading: Codes association...',
  RATE_APP: 'If you enjoy Vantro, please take a moment to rate it. We appreciate your support!',
  NOT_ALLOWED_NOTIFICATIONS:
    'Vantro may not show notifications. Please allow them in the settings of your phone or browser.',

  // Lists and records.
  NOT_SAVED_FULL:
    'This device has no room left, so your change is not saved. Free some space and try again.',
  NOT_SAVED_FAILED: 'Your change could not be saved on this device. Please try again.',
  ONLINE_MESSAGE: 'Top 50 shown here, more items available on web portal',
  NONE_FOUND: 'None Found',
  TASK_CHANGED: 'Your data is no longer current. Please refresh the application.',
  NEW_WO: 'New WO',
  NEW_PM: 'New PM',
  NEW_INSP: 'New Inspection',

  // Comments, labor, summary and signature.
  SELECT_RECIPIENT: 'Please select who gets this message',
  ENTER_COMMENT: 'Please enter a comment',
  COMMENT_REQUIRED: 'Comment is required',
  LONG_COMMENT: 'Comment exceeds the limit by ',
  CHARACTERS: 'characters',
  SUMMARY_REQUIRED: 'Summary is required',
  HOURS: 'HOURS',
  MORE_HOURS: 'MORE HOURS',
  RECORDED_TIME: 'RECORDED\u00a0TIME',
  ENTER_VALID_HOURS: 'Please enter a valid hours amount',
  BILL_TO: 'BILL TO',
  SELECT_BILL_TO: 'Please select BILL TO',
  PAYERS_MISSING:
    'Nobody can be billed yet: the tenants of this building come with the next refresh that reaches the server.',
  CLOCK_WILL_PAUSED: 'Your running clock will be paused.',
  CLOCK_PAUSED: 'Your running clock is paused.',
  COMITTING_RECORDED_TIME: 'Commiting recorded time "',
  PENDING2: '" pending',
  TASK_REASSIGNED: 'Task reassigned to ',
  EXCESS: ' characters too long',
  EXCESS_OF_ONE: '1 character too long',
  FIELD_FULL: 'Full: no more than ',
  SAVE_ONCE_MORE: 'This was saved or given up in another window. Do you want to save it once more?',
  HOURS_ONCE_MORE:
    'Your hours were saved or given up in another window. Do you want to save them once more?',
  PREV_DATA_LOST: 'Your form data has not been saved. Continue?',
  ENTER_QANTITY: 'Please enter a quantity',
  SELECT_MATERIAL: 'Please select a material',
  MATERIAL_ADDED_SUCCESS: 'New material has successfully been added.',
  SIGNATURE_REQUIRED: 'Signature approval is required',
  SIGNATURE_IS_REQUIRED: 'Signature is required.',
  FIRSTNAME_IS_REQUIRED: 'First name is required.',
  LASTNAME_IS_REQUIRED: 'Last name is required.',
  SIGNATURE_PENDING: 'Signature pending',

  // Photos and files.
  NO_CAMERA: 'This device does not appear to have a camera',
  SORRY_FILES_NOT_SUPPORTED: 'Sorry, this file type is not supported on your device.',
  FILE_IS_HERE: 'The file is on your phone now.',
  NOT_ALLOWED_CAMERA:
    'Vantro may not use the camera. Please allow it in the settings of your phone or browser.',
  CAMERA_IN_USE: 'Another app is using the camera. Please close it there and try again.',
  NO_PICTURE: 'This file is no picture that can be shown here. Please choose another one.',
  PHOTO_COMMENT: 'COMMENT',
  PHOTO_FOR_TENANT: 'Display to Tenant',
  SAVE_PHOTO: 'Your photo is not saved yet.',
  HELD_UP_BY_PHOTO:
    'All else is sent, but pictures have failed for an hour. Nothing is lost: they go out by themselves, sooner on a better network.',
  MAX_IMAGE_SIZE_ERROR: 'The Image uploaded should be less than 25MB',
  COULD_NOT_DOWNLOAD: 'Could not download image',
  CANT_DOWNLOAD_IMAGE: 'Unable to download image.',
  HIGH_RES_NOT_AVAILABLE_OFFLINE_GO_SETTINGS:
    "Sorry, high res images aren't available offline.  You can change this in 'Settings'",

  // Time cards.
  TIME_NOT_ZERO: "Time cannot be equal to '00:00' ",
  CANT_REPORT_MORE_24: 'You can not report more than 24 hours per day',
  SAVE_TIME_CARD: 'You have made changes in Time Card. Save?',
  SAVE_SUBMIT_TIME_CARD: 'Save and Submit Time Card?',
  CARD_SUBMITTED: 'Successful submission',
  HISTORY_OOO: 'History is out of range',

  // Scanned codes.
  CODE: 'CODE',
  NO_REC_FOR_CODE: 'There is no record for the code:\n',
  WOULD_YOU_ASSOCIATE: 'Would you like to associate this code with this ',
  ALREADY_HAS_ASSOCIATION:
    ' already has an associated code. Would you like to replace it with this one?',
  ASSOCIATION_SUCCESS: 'The code has been associated with the ',
  REASSOCIATION_SUCCESS:
    'The new code has been associated. Please ensure that the old code label is physically removed from the location.',
  WOULD_YOU_DELETE_CODE: 'Are you sure you want to delete this code ?',
  CODE_DELETED_CONFIRMATION: 'Code has been deleted.',
  ITEM_SELECTED: ' item(s) Selected',

  // Tenants.
  NO_TENANT_FOUND: 'No Tenant Found',
  USE_CORRECT_SPELLING: 'Please use the correct\nspelling in your lookup text',
  TENANT_CONTACTS: 'Tenant Contacts',
  NO_CONTACTS_FOUND: 'No Contacts Found',
  NO_NOTES_FOUND: 'No Notes Found',
} as const;
