/** Numbers and texts that mean the same everywhere in the client. */

declare global {
  interface ImportMetaEnv {
    /** Set by the build, as in “Fri 08, Nov 2024”. */
    readonly BUILD_DATE: string;
  }
}

/** Raised by hand, only when a release needs all stored data to be loaded again. */
export const VERSION = '4.1.2';
export const buildDate = import.meta.env.BUILD_DATE;
export const APP_ID = 'com.zelvane.vantro';

export const CONST = {
  /** Attempts of a failing load step. */
  RETRY: 3,
  /** Why a load step failed: no answer from the server, or one that can't be read. */
  SERVER_FAILURE: 0,
  PARSING_ERROR: 1,

  /** The only HTTP status that counts as success. */
  STATUS_OK: 200,
  /** The status of a request that got no answer. */
  STATUS_ERROR: 0,

  /** Most requests in flight at once while a loader fetches records one by one. */
  ASYNC_LIMIT: 18,

  /** In milliseconds. */
  SECOND: 1000,
  THREE_SECONDS: 3000,
  FIVE_SECONDS: 5000,
  TEN_SECONDS: 10_000,
  HALF_MINUTE: 30_000,
  ONE_MINUTE: 60_000,
  FIVE_MINUTES: 300_000,
  ONE_HOUR: 3_600_000,
  ONE_DAY: 86_400_000,
} as const;
