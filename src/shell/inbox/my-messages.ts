/**
 * The messages to the user about records. Opening a message marks it as read, on the device at once and on
 * the server through the queue.
 */
import { makeCall } from '../../core/queue/queue.ts';
import { getPropsReq } from '../../core/queue/write.ts';
import { getReadReq } from '../../core/requests/builders.ts';
import { getPMO } from '../../core/session/session.ts';
import { Stored } from '../../core/store/stored.ts';
import { flag, id, list, record, text } from '../../core/text/decode.ts';
import { isOpenable, moduleOf } from '../../records/modules.ts';
import { readRawList } from '../../sync/engine/empty-lists.ts';
import type { Run } from '../../sync/engine/run.ts';

/**
 * Derived from the decoder, so a field added there is in the type as well.
 */
type Message = ReturnType<typeof decodeMessage>;

interface Messages {
  readonly data: readonly Message[];
}

/**
 * The key holds the user's id, so that users of one device keep separate lists: id 7 gives
 * 'myMessages7'.
 */
const stored = new Stored<Messages | undefined>(
  () => `myMessages${getPMO().id}`,
  decode,
  undefined,
);

export const myMessages = {
  // A getter, because the user can change after this module was loaded; a plain property would
  // keep the key of whoever was there first.
  get key(): string {
    return stored.key;
  },
  get keys(): readonly string[] {
    return [stored.key];
  },
  /** The unread messages whose records the client can open; undefined if they were never loaded. */
  async read(): Promise<readonly Message[] | undefined> {
    // Undefined passes through unfiltered, so that a list that was never loaded stays distinct
    // from one with no unread messages.
    const messages = await stored.read();
    return messages?.data.filter(({ seen, objectType }) => {
      const module = moduleOf(objectType);
      return !seen && module !== undefined && isOpenable(module);
    });
  },
};

export async function markSeen(message: Message): Promise<void> {
  const call = getPropsReq(
    { subTT: 'UpdateFeedMsg', fsbmt: 'doDeleteMessage', fmprids: message.id, tz: Date.now() },
    { module_name: 'global', touches: `message ${message.id}` },
  );
  // The message is flagged, not removed; `read` then leaves it out. With ids 5 and 6 stored,
  // marking 5 keeps both and `read` returns only 6. A list that was never loaded stays undefined.
  const op = stored.updateOp(
    (messages) =>
      messages && {
        data: messages.data.map((one) => (one.id === message.id ? { ...one, seen: true } : one)),
      },
  );
  // The call and the change to the stored list are handed over together, so the device needn't
  // wait for the server's answer.
  await makeCall(call, [op]);
}

export async function loadMyMessages(run: Run): Promise<void> {
  run.progress('Loading My Messages');
  const request = getReadReq({ qorBT: 'OB', json: 'T', subTT: 'GetFeedMessages' });
  const sent = await readRawList(run, { key: stored.key, request, subject: 'Messages.' });
  // The server's text is stored as it came and decoded only when read. If there is none, the
  // stored list stays as it was.
  if (sent) await run.store([[stored.key, sent.text]]);
}

/**
 * An answer without an array in `data` counts as never loaded, while an empty array is a loaded
 * list with no messages.
 */
function decode(json: unknown): Messages | undefined {
  const { data } = record(json);
  return Array.isArray(data) ? { data: list(data, decodeMessage) } : undefined;
}

function decodeMessage(json: unknown) {
  const fields = record(json);
  return {
    id: id(fields['id']),
    /** The record that it is about. */
    objectId: id(fields['objectId']),
    objectType: text(fields['objectType']),
    subject: text(fields['subject']),
    fromPartyName: text(fields['fromPartyName']),
    dateCreated: text(fields['dateCreated']),
    seen: flag(fields['seen']),
  } as const;
}
