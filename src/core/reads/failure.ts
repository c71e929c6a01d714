import { StorageFailure } from '../../device/services.ts';
import { RequestFailure, type Reason } from '../requests/failure.ts';

/** What could not be had from the server, and why. */
export class LoadFailure extends RequestFailure {
  /** As the user calls it: "Work Orders." */
  readonly subject: string;
  /** The answer that could not be read. */
  readonly unreadable: string | undefined;

  constructor(subject: string, cause: unknown, reply: string) {
    const { reason, status }: { reason: Reason; status: number } =
      cause instanceof RequestFailure ? cause : { reason: 'unreadable', status: 0 };
    super(reason, status, { cause });
    this.message = `${subject} ${this.message}`;
    this.subject = subject;
    this.unreadable = reason === 'unreadable' ? reply : undefined;
  }

  /** The same for the whole that this was a part of. */
  of(subject: string): LoadFailure {
    return new LoadFailure(subject, this, this.unreadable ?? '');
  }
}

/** The device has no room for what was read. Nothing of the user's is at stake, unlike where a change isn't kept. */
export class NoRoomForData extends StorageFailure {
  constructor(cause: StorageFailure) {
    super('full', cause.message, cause);
  }
}
