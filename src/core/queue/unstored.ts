/**
 * What a full disk had no room to note of a call. It counts for as long as the client runs, or until there was
 * room.
 */
import type { Call } from '../store/database.ts';

/** Why a call was refused. */
export interface Refusal {
  /** What the server said. */
  readonly reply?: string;
  /** The HTTP status that came in the place of a reply. */
  readonly status?: number;
  /** This device has lost the call or its photo, so it can't be sent again. */
  readonly isLost?: boolean;
  /** It was not sent, since others have decided otherwise; `reply` says what. */
  readonly isConflict?: boolean;
  /** The user has seen it, or needn't. */
  readonly isSeen?: boolean;
  /** A message to tenants who have got a later one since. */
  readonly isOvertaken?: boolean;
  /** Its author has sent it again, and it waits. */
  readonly isWaiting?: boolean;
}

export interface Notes extends Pick<Call, 'rejections' | 'troubles' | 'failedReads' | 'isStuck'> {
  /** It is refused: if it is still in the queue's table, it no longer waits there. */
  readonly refusal?: Refusal;
}

export const unstored = new Map<number, Notes>();
