/**
 * A message to tenants that the user is writing. It has a name from the first word on, and ends once,
 * sent or given up: neither two taps, nor two windows, nor a client that was killed make two of it.
 *
 *     const message = await newMessage({ kind: 'announcement', untouched: UNTOUCHED, content, leave }, signal);
 *     await message.send(() => fault ?? { parameters, called: subject });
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
import { exec } from '../device/bridge.ts';
import { formInWords } from '../kit/controls/in-words.ts';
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
  /** Holds the fields. */
  readonly content: HTMLElement;
  /** Leaves them, once it has ended. */
  readonly leave: () => Promise<unknown>;
}

/** What the server is told. */
interface Message {
  readonly parameters: ChangeParameters;
  /** Its address on this device, '' for none. */
  readonly photo?: string;
  /** What the user calls it. */
  readonly displayName: string;
}

/** In characters: servers take no longer address, and beside a photo all text stands there. */
const LONGEST_ADDRESS = 7000;
/** More than anybody has open. */
const REMEMBERED = 50;

/** The names of those that were sent or given up lately. */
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
  /** Of a photo that isn't added yet: it must not get into the next message. */
  const photoKey = `${kind}_${id}_photo`;

  const end = (ids: readonly string[]) => [...ids.slice(1 - REMEMBERED), id];
  entry.onDiscard(() => tryStore(ended.update(end)));

  /** The phone has it, or it stays as it was. */
  async function queue(write: QueuedWrite): Promise<void> {
    const endOnce = ended.updateOp((ids) => {
      if (ids.includes(id)) throw new Error(`${kind} ${id} has ended before.`);
      return end(ids);
    });
    try {
      await makeCall(write, [endOnce, typed.removal]);
    } catch (error) {
      if (await leaveEnded()) return;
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

  /** Leaves what was sent or given up in another window; false when it wasn't. */
  async function leaveEnded(): Promise<boolean> {
    if (!(await ended.read()).includes(id)) return false;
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
    over: signal,
    /** Undefined from `make` where the user was told already what to mend. */
    send: (make: () => Awaitable<Message | Fault | undefined>) =>
      entry.save(async () => {
        const made = await make();
        if (!made || !('parameters' in made)) return made;
        const { parameters, photo = '', displayName } = made;
        const write = getPropsReqPM(
          { subTT: 'TenantComm', ...parameters, tz: Date.now() },
          {
            module_name: 'tenantcommunication',
            touches: addition('message'),
            keepsOrder: kind !== 'galleryPhoto',
            recordKey: nameFor(kind, id),
            creates: id,
            formValues: formInWords(content),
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
  const [isThere] = await exec('Files', 'have', [[photo]]);
  return isThere ? undefined : { text: STRINGS.PHOTO_GONE };
}
