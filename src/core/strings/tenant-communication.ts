/** What is said where the user writes to tenants. */
export const TENANT_COMMUNICATION = {
  NO_SITE1:
    'Kelmira is not configured. To learn more about this feature, please contact a member of our Support team',
  NO_SITE2: " and we'll help you get started. It's easy!",

  // What becomes of it.
  WAITS_FOR_REFRESH: 'Waiting to be sent with your next refresh',
  HELD_UP: 'Not sent yet:',
  HELD_UP_BY1: 'First goes your ',
  HELD_UP_BY2:
    ', whose photo takes long. Nothing is lost: all go out by themselves. If you can’t wait, delete that one.',
  ENDED_ELSEWHERE: 'This was sent or given up in another window.',
  LONG_BESIDE_PHOTO:
    'Your text is too long to go with a photo. Please make it shorter, or remove the photo.',
  PHOTO_GONE: 'This photo is no longer on your phone. Please remove it here, and add it again.',

  // A message to many.
  BROADCAST1:
    "Telephone delivery requires the 'Emergency Broadcast Messaging' feature.  Please contact us",
  BROADCAST2: ' to learn more about this feature.',
  NO_PHOTOS1: 'Sorry, photos are not supported when requesting a response receipt.',
  REPLACES_WORDS: 'This template takes the place of what you have written.',
  SELECT_GROUP: 'Please select a Group and/or specify email addresses',
  GROUP_GONE:
    'The group that you had chosen is no longer there. Without another one, only your email addresses get this message.',
  SELECT_DELIVERY_OPT: 'At least one delivery option must be selected',
  SPECIFY_EMAIL: 'Please enter an email address.',
  EMAIL_IN_FORMAT: 'Email addresses must be entered in the format: name@example.com',
  NO_EMAIL: 'This is no email address: ',
  PROVIDE_SUBJ: 'Please enter a subject.',
  PROVIDE_MSG: 'Please enter a message.',
  MSG_SENT: 'Your Message has been sent.',
  NO_MSG_SENT: 'You are currently offline, your Message will be sent when you are back online',

  // An announcement.
  ENTER_ANNOUNCEMENT: 'Please enter an Announcement',
  ENTER_DISPLAY_FROM: "Please enter 'Display from' date ",
  ENTER_DISPLAY_TO: "Please enter 'Display to' date ",
  ENTER_VALID_DISPLAY_TO: "Please enter valid 'Display to' date",
  ENTER_DATE_OF_EVNT: "Please enter 'date of event' ",
  ENTER_TIME_OF_EVNT: "Please enter 'time of event' ",
  INVALID_DATE1: "'Display to' date cannot be after 'Event' date",
  ANN_PUBLISHED: 'Your Announcement has been published',
  ANN_PUBLISHED_LATER:
    'Your announcement will be published once a network connection is established.',

  // A photo for a gallery.
  SELECT_SITE: 'Please select a site',
  SELECT_PHOTO_GALLERY: 'Please select a photo gallery',
  ADD_PHOTO: 'Please add a photo',
  PHOTO_PUBLISHED: 'Your Photo has been published',
  PHOTO_PUBLISHED_LATER: 'Your photo will be published once a network connection is established.',
} as const;
