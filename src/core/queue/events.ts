/** What happens to the queue, told in every open window. */
import { Listeners } from '../listeners.ts';
import type { Reason } from '../requests/failure.ts';
import { movesRecord } from './touched-parts.ts';
import { photoOf, type Outline, type QueuedWrite } from './write.ts';

export type QueueEvent =
  /** `isAgain`: they were refused before, and the user wants them sent once more. */
  | { readonly type: 'kept'; readonly isAgain?: boolean }
  /** The server has a write, or has refused it for good, or the user has deleted it. */
  | {
      readonly type: 'sent' | 'refused' | 'deleted';
      /** Where the record is stored that it changes. */
      readonly about: string | undefined;
      /** The address of the photo that went along. */
      readonly photo: string | undefined;
      /** The placeholder of the record that it creates. */
      readonly creates?: string | undefined;
      /** The keys of what names that record from elsewhere. */
      readonly namedIn?: readonly string[] | undefined;
      /** That record enters or leaves the user's lists with it, or doesn't after all. */
      readonly moves?: true;
    }
  /** At most photos wait now: what other writes have changed may be read again. */
  | { readonly type: 'drained' }
  /** A photo that takes long is on its way: whatever else could go is gone, or goes before it. */
  | { readonly type: 'slow' }
  /** The server is there, but takes no changes now: all wait until it does. */
  | { readonly type: 'declined' }
  /** The first write could not be sent; it and all behind it wait. */
  | {
      readonly type: 'stopped';
      readonly reason: Reason;
      /** The HTTP status, 0 when no answer came. */
      readonly status: number;
    };

const listeners = new Listeners<QueueEvent>();
const windows = new BroadcastChannel('queue');
windows.addEventListener('message', ({ data }: MessageEvent<QueueEvent>) => listeners.emit(data));

export function emitQueueEvent(event: QueueEvent): void {
  listeners.emit(event);
  windows.postMessage(event);
}

/** What has become of a write. */
export function emitWriteEvent(
  type: 'sent' | 'refused' | 'deleted',
  { write, outline }: { readonly write: QueuedWrite | undefined; readonly outline: Outline },
): void {
  const { recordKey, creates, referencedBy } = outline;
  const photo = photoOf(write);
  emitQueueEvent({
    type,
    about: recordKey,
    photo,
    creates,
    namedIn: referencedBy,
    ...(movesRecord(write) && { moves: true }),
  });
}

export function onQueue(listener: (news: QueueEvent) => void, signal?: AbortSignal): void {
  listeners.add(listener, signal);
}
