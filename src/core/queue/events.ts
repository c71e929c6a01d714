/** Events of the queue, which every open window receives. */
import { hear } from '../windows.ts';
import { Listeners } from '../listeners.ts';
import type { Reason } from '../requests/failure.ts';
import type { QueuedCall } from './table.ts';
import { makesTask, movesRecord } from './touched-parts.ts';
import { photoOf, type QueuedWrite } from './write.ts';

export type QueueEvent =
  /** Calls were stored; with `isSentAgain`, refused ones that the user sends again. */
  | { readonly type: 'kept'; readonly isSentAgain?: boolean }
  /** A call has left the queue. */
  | {
      readonly type: 'sent' | 'refused' | 'deleted';
      readonly number: number;
      /** The store key of the record that it changes. */
      readonly recordKey: string | undefined;
      /** The address on this device of its photo. */
      readonly photo: string | undefined;
      /** The placeholder id of the record that it creates. */
      readonly creates: string | undefined;
      /** The id of what it deletes. */
      readonly deletes: string | undefined;
      /** The store keys of records that refer to the created one. */
      readonly referencedBy: readonly string[] | undefined;
      /** It moves the record into the user's lists, or out of them. */
      readonly moves?: true;
      /** The server makes a task of it, which reaches this device with a list. */
      readonly makesTask?: true;
    }
  /** At most the pictures' lane has calls left: changed records may be read again. */
  | { readonly type: 'drained' }
  /** The server works, but takes no changes for now: they wait. */
  | { readonly type: 'declined' }
  /** A lane's calls wait: the first one could not be sent, or a picture has failed. */
  | {
      readonly type: 'stopped';
      readonly reason: Reason;
      /** The HTTP status, 0 when no answer came. */
      readonly status: number;
    };

const listeners = new Listeners<QueueEvent>();
const windows = new BroadcastChannel('queue');
hear<QueueEvent>(windows, (event) => listeners.emit(event));

export function emitQueueEvent(event: QueueEvent): void {
  listeners.emit(event);
  windows.postMessage(event);
}

export function emitWriteEvent(
  type: 'sent' | 'refused' | 'deleted',
  { number, write, outline }: Pick<QueuedCall, 'number' | 'write' | 'outline'>,
): void {
  const { recordKey, creates, referencedBy } = outline;
  const photo = photoOf(write);
  emitQueueEvent({
    type,
    number,
    recordKey,
    photo,
    creates,
    deletes: write?.deletes,
    referencedBy,
    ...(movesRecord(write) && { moves: true }),
    ...(makesTask(write) && { makesTask: true }),
  });
}

export function onQueue(listener: (event: QueueEvent) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}

export interface AcceptedChange {
  /** After its rebase. */
  readonly sent: QueuedWrite;
  /** As the user has made it. */
  readonly made: QueuedWrite;
  readonly at: number;
  /** Another window has sent it, and repairs it if it is lost. */
  readonly isElsewhere?: true;
}

const accepted = new Listeners<AcceptedChange>();
const acceptedElsewhere = new BroadcastChannel('accepted');
hear<AcceptedChange>(acceptedElsewhere, (change) =>
  accepted.emit({ ...change, isElsewhere: true }),
);

export function emitAccepted(sent: QueuedWrite, made: QueuedWrite): void {
  const change = { sent, made, at: Date.now() };
  accepted.emit(change);
  acceptedElsewhere.postMessage(change);
}

export const onAccepted = accepted.add.bind(accepted);
