/** Failures to load data from the server, or to store them. */
import { StorageFailure } from '../../device/services.ts';
import { RequestFailure, type Reason } from '../requests/failure.ts';

/** One kind of data couldn't be loaded from the server. */
export class LoadFailure extends RequestFailure {
  /** What it was, as the user calls it: "Work Orders." */
  readonly subject: string;
  /** The reply, if it couldn't be read. */
  readonly unreadable: string | undefined;

  constructor(subject: string, cause: unknown, reply: string) {
    const { reason, status }: { reason: Reason; status: number } =
      cause instanceof RequestFailure ? cause : { reason: 'unreadable', status: 0 };
    super(reason, status, { cause });
    this.message = `${subject} ${this.message}`;
    this.subject = subject;
    this.unreadable = reason === 'unreadable' ? reply : undefined;
  }

  /** The same failure, named after the list that the failed record belongs to. */
  of(subject: string): LoadFailure {
    return new LoadFailure(subject, this, this.unreadable ?? '');
  }
}

/**
 * The disk is too full for loaded data. This loses nothing of the user's, unlike a change that isn't stored.
 */
export class NoRoomForData extends StorageFailure {
  constructor(cause: StorageFailure) {
    super('full', cause.message, cause);
  }
}
