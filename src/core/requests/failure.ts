/** Why a request gave no reply, or one that can't be used. The screen picks the words. */
export type Reason =
  /** No answer, or one that came from another host. */
  | 'offline'
  | 'timeout'
  /** The server answered, but not with what was asked for; `status` says how. */
  | 'refused'
  | 'unreadable'
  /** A read that would overwrite what is still unsent. */
  | 'pending'
  /** The user has not asked for a refresh yet. */
  | 'held'
  /** The server has not let the user in yet in this run. */
  | 'login'
  /** The file is no longer on the device. */
  | 'missing'
  /** The device could not do its part. */
  | 'failed';

export class RequestFailure extends Error {
  override readonly name = 'RequestFailure';
  readonly reason: Reason;
  /** The HTTP status, 0 when no answer came. */
  readonly status: number;

  constructor(reason: Reason, status = 0, options?: ErrorOptions) {
    super(reason === 'refused' ? `Status ${status}` : reason, options);
    this.reason = reason;
    this.status = status;
  }
}
