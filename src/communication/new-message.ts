/**
 * A message to tenants that the user is writing. It has an id from the first word on, and can be sent or
 * discarded only once. So neither two taps, nor two windows, nor a restart send it twice.
 *
 *     const message = await newMessage({ kind: 'announcement', untouched: UNTOUCHED, content, leave }, signal);
 *     await message.send(() => fault ?? { parameters, displayName: subject });
 */
import { makeCall } from '../core/queue/queue.ts';
import { addition } from '../core/queue/touched-parts.ts';
import {
  requestUrl,
  getPropsReqPM,
  type ChangeParameters,
  type QueuedWrite,
} from '../core/queue/write.ts';
import { getPMO } from '../core/session/session.ts';
import { tryStore } from '../core/store/try-store.ts';
import { onChanged } from '../core/store/store.ts';
import { Stored } from '../core/store/stored.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { list, text } from '../core/text/decode.ts';
import { device } from '../device/bridge.ts';
import { readFormValues } from '../kit/controls/form-values.ts';
import type { Fault } from '../kit/controls/fault.ts';
import { attempt } from '../kit/failures.ts';
import { say } from '../kit/news.ts';
import { forgetTaken } from '../photos/taking/taken-photo.ts';
import { newEntry, type Awaitable } from '../records/new-entry.ts';
import { nameFor, sayThatItWaits, type MessageKind } from './arrival.ts';

interface Named {
  readonly id: string;
}

interface Writing<E extends object> {
  readonly kind: MessageKind;
  readonly untouched: E;
  /** The element around the fields. */
  readonly content: HTMLElement;
  /** Leaves the page once the message was sent or discarded. */
  readonly leave: () => Promise<unknown>;
}

/** What is sent. */
interface Message {
  readonly parameters: ChangeParameters;
  /** The photo's address on this device, '' for none. */
  readonly photo?: string;
  /** What the user calls it. */
  readonly displayName: string;
}

/** In characters: the longest URL that servers accept. With a photo, the text is part of the URL. */
const LONGEST_ADDRESS = 7000;
/** How many ids are kept: more than anybody has messages open. */
const REMEMBERED = 50;

/** The ids of messages that were sent or discarded lately. */
const ended = new Stored<readonly string[]>(
  () => `endedMessages${getPMO().id}`,
  (json) => list(json, (id) => text(id)),
  [],
);

export async function newMessage<E extends object>(
  { kind, untouched, content, leave }: Writing<E>,
  signal: AbortSignal,
) {
  const entry = await newEntry<E & Named>(
    {
      draftKey: kind,
      untouched: { ...untouched, id: crypto.randomUUID() },
      fixed: ['id'],
      isObsolete: async ({ id = '' }) => (await ended.read()).includes(id),
      content,
    },
    signal,
  );
  const { typed } = entry;
  const { id } = typed.value;
  /**
   * The key of a photo that isn't added yet. With the message's id in it, the next message can't get the
   * photo.
   */
  const photoKey = `${kind}_${id}_photo`;

  const end = (ids: readonly string[]) => [...ids.slice(1 - REMEMBERED), id];
  entry.onDiscard(() => tryStore(ended.update(end)));

  /** Stores the message in the queue. If that fails, the draft stays as it was. */
  async function queue(write: QueuedWrite): Promise<void> {
    let hasEnded = false;
    const endOnce = ended.updateOp((ids) => {
      hasEnded = ids.includes(id);
      if (hasEnded) throw new Error(`${kind} ${id} has ended before.`);
      return end(ids);
    });
    try {
      await makeCall(write, [endOnce, typed.removal]);
    } catch (error) {
      if (await leaveEnded(hasEnded)) return;
      throw error;
    }
    sayThatItWaits(kind);
    await close();
  }

  async function close(): Promise<void> {
    await typed.discard();
    await leave();
    await forgetTaken(photoKey);
  }

  /**
   * Leaves a message that was sent or discarded in another window; false if it wasn't. The list in memory lacks it
   * until word of that window arrives.
   */
  async function leaveEnded(isKnown = false): Promise<boolean> {
    if (!isKnown && !(await ended.read()).includes(id)) return false;
    say(STRINGS.ENDED_ELSEWHERE);
    await close();
    return true;
  }
  onChanged((keys, elsewhere) => {
    if (elsewhere && keys.includes(ended.key)) void attempt(leaveEnded);
  }, signal);

  return {
    ...entry,
    photoKey,
    messageSignal: signal,
    /** `make` answers the message, a fault to show, or undefined if the user was told already. */
    send: (make: () => Awaitable<Message | Fault | undefined>) =>
      entry.save(async () => {
        const message = await make();
        if (!message || !('parameters' in message)) return message;
        const { parameters, photo = '', displayName } = message;
        const write = getPropsReqPM(
          { subTT: 'TenantComm', ...parameters, tz: Date.now() },
          {
            module_name: 'tenantcommunication',
            touches: addition('message'),
            keepsOrder: kind !== 'galleryPhoto',
            recordKey: nameFor(kind, id),
            creates: id,
            formValues: readFormValues(content),
            displayName,
            ...(photo && { enclosed: { photo } }),
          },
        );
        return (photo && (await faultBesidePhoto(write, photo))) || (() => queue(write));
      }),
  };
}

async function faultBesidePhoto(write: QueuedWrite, photo: string): Promise<Fault | undefined> {
  if (requestUrl(write, {}).length > LONGEST_ADDRESS) return { text: STRINGS.LONG_BESIDE_PHOTO };
  const [isThere] = await device.files.have([photo]);
  return isThere ? undefined : { text: STRINGS.PHOTO_GONE };
}
