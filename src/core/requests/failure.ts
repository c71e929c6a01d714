/** Why a request has failed, as a typed reason; the screen puts it into words. */
export type Reason =
  /** No reply, or one from another host. */
  | 'offline'
  | 'timeout'
  /** The server has replied with a no, or with another status than 200. */
  | 'refused'
  | 'unreadable'
  /** The data aren't read while changes of them are unsent. */
  | 'pending'
  /** The user has not asked for a refresh yet. */
  | 'held'
  /** The server hasn't accepted the user's log-in since the client was started. */
  | 'login'
  /** The file is no longer on the device. */
  | 'missing'
  /** The device itself has failed, such as its storage. */
  | 'failed';

export class RequestFailure extends Error {
  override readonly name = 'RequestFailure';
  readonly reason: Reason;
  /** The HTTP status, 0 without a reply. */
  readonly status: number;

  constructor(reason: Reason, status = 0, options?: ErrorOptions) {
    super(reason === 'refused' ? `Status ${status}` : reason, options);
    this.reason = reason;
    this.status = status;
  }
}
