/**
 * Messages between the client's windows. A window that the browser has frozen still gets them, but must not
 * touch anything that it shares with the others: there the messages wait until it wakes up.
 */
import { awake } from '../device/frozen.ts';

export function hear<T>(channel: BroadcastChannel, listen: (message: T) => void): void {
  channel.addEventListener('message', ({ data }: MessageEvent<T>) => {
    void awake().then(() => listen(data));
  });
}
