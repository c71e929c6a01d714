import { beforeEach, expect, test, vi } from 'vitest';
import { getCalls, hasCalls } from '../core/queue/queue.ts';
import { getPMO } from '../core/session/session.ts';
import { endStay } from '../core/session/stay.ts';
import { transact } from '../core/store/database.ts';
import { onChanged } from '../core/store/store.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { device } from '../device/bridge.ts';
import { newsLine } from '../kit/frame.ts';
import { clearMessage } from '../kit/news.ts';
import { startClient } from '../testing/client.ts';
import { fillDisk, makeRoom, useSmallDisk } from '../testing/disk.ts';
import { followMessages } from './arrival.ts';
import { newMessage } from './new-message.ts';

let said: readonly string[];
let leave: ReturnType<typeof vi.fn<() => Promise<void>>>;

beforeEach(async () => {
  ({ said } = await startClient());
  leave = vi.fn(async () => {});
});

/** Opens the message as another window does. */
async function open(signal = new AbortController().signal) {
  const content = document.createElement('div');
  const untouched = { subject: '', photo: '' };
  const message = await newMessage({ kind: 'broadcast', untouched, content, leave }, signal);
  const send = () =>
    message.send(() => {
      const { subject, photo } = message.typed.value;
      return {
        parameters: { fsbmt: 'sendBcast', bcsubj: subject } as const,
        photo,
        displayName: subject,
      };
    });
  return { ...message, send };
}

const queued = async () => (await getCalls()).map(({ write }) => write!.parameters['bcsubj']);

test('Of two windows with the same message one sends it, and what the other has typed on is no new one', async ({
  onTestFinished,
}) => {
  const ending = new AbortController();
  onTestFinished(() => ending.abort());
  const one = await open();
  one.typed.change({ subject: 'Noon' });
  await one.typed.keepWith([], {});
  const other = await open();
  other.typed.change({ subject: 'Noon!' });
  await Promise.all([one.send(), other.send()]);
  expect(await queued()).toEqual(['Noon']);
  expect(leave).toHaveBeenCalledTimes(2);

  await other.typed.keepWith([], { subject: 'Noon!!' });
  // The last message's draft is stored once more while the next message is opened.
  onChanged(() => document.dispatchEvent(new Event('visibilitychange')), ending.signal);
  const next = await open();
  expect(next.typed.value.subject).toBe('');
  next.typed.change({ subject: 'Evening' });
  await next.send();
  expect(await queued()).toEqual(['Noon', 'Evening']);
});

test('A message that another window has just sent is left without an error, before that window says so', async () => {
  const message = await open();
  message.typed.change({ subject: 'Noon' });
  const sent = JSON.stringify([message.typed.value.id]);
  await transact(['values'], 'readwrite', (transaction) =>
    transaction.objectStore('values').put(sent, `endedMessages${getPMO().id}`),
  );
  await message.send();
  expect(await queued()).toEqual([]);
  expect(leave).toHaveBeenCalledOnce();
});

test('Without room a message stays as it was typed, and is sent once there is some', async () => {
  await useSmallDisk(400_000);
  ({ said } = await startClient());
  const message = await open();
  message.typed.change({ subject: 'Noon '.repeat(200) });
  await fillDisk();
  await expect(message.send()).rejects.toMatchObject({ reason: 'full' });
  expect(message.typed.value.subject).toContain('Noon');
  expect([await queued(), leave.mock.calls]).toEqual([[], []]);
  await makeRoom();
  await message.send();
  expect(await queued()).toHaveLength(1);
});

test('Beside a photo a text must fit into an address, and the photo must be there', async () => {
  const photo = await device.files.write(new File(['photo'], 'photo.jpg'));
  const message = await open();
  // Each quotation mark takes six characters in an address.
  message.typed.change({ subject: '“'.repeat(1200), photo });
  await message.send();
  expect(said).toEqual([expect.stringContaining('too long to go with a photo')]);
  message.typed.change({ photo: '' });
  await message.send();
  expect(await queued()).toHaveLength(1);

  const next = await open();
  next.typed.change({ subject: 'Noon', photo: 'qordata/gone.jpg' });
  await next.send();
  expect(said.at(-1)).toContain('no longer on your phone');
  expect(await queued()).toHaveLength(1);
});

test('Who sends a message hears that it has arrived, but not whoever comes after them', async () => {
  await startClient({ server: () => ({}) });
  followMessages();
  clearMessage();
  async function sendOne(): Promise<void> {
    const message = await open();
    message.typed.change({ subject: 'Noon' });
    await message.send();
    expect(await hasCalls(true)).toBe(false);
  }
  await sendOne();
  expect(newsLine.textContent).toContain(STRINGS.MSG_SENT);
  clearMessage();
  endStay();
  await sendOne();
  expect(newsLine.textContent).not.toContain(STRINGS.MSG_SENT);
});
