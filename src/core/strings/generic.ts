/** What any part of the client may say. */
export const GENERIC = {
  APP_NAME: 'Vantro',
  OK_BUTTON: 'OK',
} as const;
