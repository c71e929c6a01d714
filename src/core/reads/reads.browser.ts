import { expect, onTestFinished, test, vi } from 'vitest';
import { device } from '../../device/bridge.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { BETWEEN_LOGINS } from '../queue/access.ts';
import { hasCalls, makeCall, sendAgain } from '../queue/queue.ts';
import { moveToRefused } from '../queue/refused.ts';
import { queuedCalls } from '../queue/table.ts';
import { addition, CLOSE } from '../queue/touched-parts.ts';
import { openQueue } from '../queue/user-switch.ts';
import { getPMO, ownerOf, updatePMO } from '../session/session.ts';
import { getKVs, type StoreOps } from '../store/store.ts';
import { getMyWorkOrders, getReadReq } from '../requests/builders.ts';
import { beginRead, makeUpdateRequest, storeUnlessWritten, type Group } from './reads.ts';
import { changeReq } from '../../testing/change.ts';

let online: boolean;
/** Too weak for photos. */
let isWeak: boolean;

async function change(
  key: string,
  options: { enclosed?: { photo: string } } = {},
  more: StoreOps = [],
): Promise<void> {
  online = false;
  const write = changeReq({}, { module_name: 'workorders', ...options });
  await makeCall(write, [[key, 'mine'], ...more]);
  await hasCalls(true);
}

async function send(): Promise<void> {
  online = true;
  await hasCalls(true);
}

/** A closing, and a photo that it waits for: reads wait for neither. */
async function closeWithPhoto(key = 'order'): Promise<void> {
  online = false;
  const photo = await device.files.write(new File(['.'], 'photo'));
  const upload = changeReq(
    { comment: 'photo' },
    { recordKey: 'wo', touches: addition('photo'), enclosed: { photo } },
  );
  const end = changeReq({}, { recordKey: 'wo', touches: CLOSE, dependsOn: ['photo'] });
  await makeCall([upload, end], [[key, 'mine']]);
  expect(await hasCalls()).toBe(false);
}

/** A later change than the closing, which still waits for its photo. */
async function sendPastClosing(closed: string): Promise<void> {
  await closeWithPhoto(closed);
  await change('order');
  isWeak = true;
  await send();
}

async function createAfterRefusal(): Promise<void> {
  online = false;
  await makeCall(changeReq({}, { recordKey: 'order', creates: 'order' }), [['order', 'new']]);
  const [creation] = await queuedCalls(ownerOf(getPMO()));
  await moveToRefused([creation!], {});
  online = true;
  await sendAgain(String(creation!.number));
  await hasCalls();
}

const nothing = async () => {};

test.each([
  ['was made long ago', () => change('order').then(send), nothing, true],
  ['still waits', () => change('order'), nothing, false],
  ['waits for a photo', () => closeWithPhoto(), nothing, false],
  ['was sent with its photo meanwhile', () => closeWithPhoto(), send, false],
  ['was sent past its own closing', () => sendPastClosing('order'), nothing, false],
  ['was sent past the closing of another record', () => sendPastClosing('other'), nothing, true],
  ['was sent meanwhile', () => change('order'), send, false],
  ['was made meanwhile', nothing, () => change('order'), false],
  ['is the first after a refusal', createAfterRefusal, () => change('order'), false],
  ['was made and sent meanwhile', nothing, () => change('order').then(send), false],
  ['concerns something else', () => change('other'), () => change('another'), true],
  ['left it as it was', nothing, () => change('other', {}, [['order', (stored) => stored]]), true],
  ['is a photo', nothing, () => change('order', { enclosed: { photo: 'photo' } }), true],
])('a reply is stored unless a change may be missing in it: one that %s', async (...row) => {
  const [, before, meanwhile, stored] = row;
  isWeak = false;
  const isCarried = ({ comment }: Asked) => online && !(isWeak && comment === 'photo');
  await startClient({ server: (asked) => (isCarried(asked) ? {} : undefined) });
  await before();
  const since = await beginRead();
  await meanwhile();
  const order: StoreOps = [
    ['order', 'theirs'],
    ['order_documents', 'theirs'],
  ];
  let newer: boolean | undefined;
  const careful: Group = (isNewer) => {
    newer = isNewer('order');
    return [];
  };
  await storeUnlessWritten(since, order, [['list', 'theirs']], careful);
  expect(newer).toBe(!stored);
  const [kept, companion, list] = await getKVs(['order', 'order_documents', 'list']);
  expect(kept === 'theirs').toBe(stored);
  expect(companion === 'theirs').toBe(stored);
  expect(list).toBe('theirs');
});

test.each([
  ['is made again after a new login when the session has died', false, true, 3, true],
  ['stays denied while nobody can log in', false, false, 2, false],
  ['stays denied while the session lives', true, true, 2, false],
])('a read that the server denies %s', async (_, isAlive, mayLogIn, requests, success) => {
  const server = vi.fn(({ QTOK, sr }: Asked) => ({
    success: QTOK === 'new' || (sr === '1' && isAlive),
  }));
  await startClient({ server });
  const logIn = async () => {
    if (mayLogIn) await updatePMO({ QTOK: 'new' });
    return mayLogIn;
  };
  await openQueue({ login: 'ann@example.com', logIn });
  const reply = await makeUpdateRequest(getMyWorkOrders(true));
  expect(JSON.parse(reply)).toEqual({ success });
  expect(server).toHaveBeenCalledTimes(requests);
});

test('a read that is denied while another one renews the session is made again, too', async () => {
  // The last log-in is long ago.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + BETWEEN_LOGINS });
  onTestFinished(() => void vi.useRealTimers());
  const [begun, asked, renewed] = [0, 1, 2].map(() => Promise.withResolvers<void>());
  let probes = 0;
  await startClient({
    async server({ QTOK, sr }) {
      if (QTOK === 'new') {
        renewed!.resolve();
        return {};
      }
      if (sr === '3') await begun!.promise;
      if (sr === '1' && (probes += 1) === 2) {
        setTimeout(asked!.resolve);
        await renewed!.promise;
      }
      return 401;
    },
  });
  const logIn = async () => {
    begun!.resolve();
    await asked!.promise;
    await updatePMO({ QTOK: 'new' });
    return true;
  };
  await openQueue({ login: 'ann@example.com', logIn });
  const reads = ['2', '3'].map((sr) => makeUpdateRequest(getReadReq({ sr })));
  expect(await Promise.all(reads)).toEqual(['{}', '{}']);
});
