import { beforeAll, expect, test, vi } from 'vitest';
import { delTransact, getCalls, hasCalls, makeCall } from '../core/queue/queue.ts';
import { clearPMO, getPMO, setPMO } from '../core/session/session.ts';
import { commit } from '../core/store/store.ts';
import { device } from '../device/bridge.ts';
import { changeReq } from '../testing/change.ts';
import { startClient } from '../testing/client.ts';
import { getFile } from './files/server-files.ts';
import { filesOfRecord, followUploads, tidyPendingPhotos } from './pending-photos.ts';
import { uploadPhotos, type NewPhoto } from './upload.ts';

const A_DAY = 24 * 60 * 60 * 1000;

beforeAll(followUploads);

const order = (documents: object[] = [], serviceRequestId = '17') => ({
  serviceRequestId,
  externalMapping: '',
  documents,
});

const photo = (comment: string): NewPhoto => ({ address: comment, comment, isPublic: false });

/** Saves photos as a record's screen does, and answers the ids that the server lists them under. */
async function save(...comments: string[]): Promise<string[]> {
  for (const comment of comments) {
    await device.files.write(new File([comment], 'photo.jpg'), comment);
  }
  const { writes, alongside } = await uploadPhotos(order(), comments.map(photo));
  const calls = writes.map(({ parameters, enclosed }) =>
    changeReq(parameters, { module_name: 'workorders', ...(enclosed && { enclosed }) }),
  );
  await makeCall(calls, alongside);
  return writes.map(({ parameters }) => String(parameters['uniqueDocumentId']));
}

async function shown(...listed: string[]): Promise<string[]> {
  const documents = listed.map((uniqueDocumentId) => ({ uniqueDocumentId, notes: 'listed' }));
  const files = await filesOfRecord(order(documents));
  return files.map(({ notes, isWaiting }) => notes + (isWaiting ? ' waits' : ''));
}

const filesLeft = async () => {
  const files = await Promise.all(['one', 'two'].map((name) => device.files.read(name)));
  return files.filter(Boolean).length;
};

test('a photo stands with its record from the first moment until the server lists it', async () => {
  let online = false;
  await startClient({ server: () => (online ? {} : undefined) });
  const [one, two] = await save('one', 'two');
  expect(await shown()).toEqual(['one waits', 'two waits']);
  // The answer to the first one was lost: the server has it, and it will be sent again.
  expect(await shown(one!)).toEqual(['listed', 'two waits']);
  expect(await filesLeft()).toBe(2);

  online = true;
  expect(await hasCalls(true)).toBe(false);
  await vi.waitFor(async () => expect(await shown()).toEqual(['one', 'two']));
  expect(await shown(one!, two!)).toEqual(['listed', 'listed']);
  await vi.waitFor(async () => expect(await filesLeft()).toBe(0));
});

test('in lists, a photo that the server has listed is still shown by its small copy', async () => {
  await startClient({ server: () => ({}) });
  const [id] = await save('one');
  const canvas = new OffscreenCanvas(1600, 1200);
  canvas.getContext('2d')!.fillRect(0, 0, 1600, 1200);
  await device.files.write(new File([await canvas.convertToBlob()], 'photo.jpg'), 'one');
  await hasCalls(true);
  await vi.waitFor(async () => expect(await shown()).toEqual(['one']));
  const paths = { link: '/l.jpg', smallPhoto: '/s.jpg', thumbPhoto: '/t.jpg' };
  await filesOfRecord(order([{ uniqueDocumentId: id, isPhoto: true, ...paths }]));
  await vi.waitFor(async () => expect(await filesLeft()).toBe(0));
  const widths = [paths.smallPhoto, paths.thumbPhoto].map(
    async (path) => (await createImageBitmap(await getFile(path))).width,
  );
  expect(await Promise.all(widths)).toEqual([1600, 240]);
});

test.each([
  ['a day after it was sent', 2],
  ['once the phone’s time was set back by days since', -2],
])('a photo that the server never lists goes %s', async (_, days) => {
  let online = false;
  await startClient({ server: () => (online ? {} : undefined) });
  await save('one');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * A_DAY });
  await tidyPendingPhotos();
  expect(await shown()).toEqual(['one waits']);

  online = true;
  await hasCalls(true);
  await vi.waitFor(async () => expect(await shown()).toEqual(['one']));
  await tidyPendingPhotos();
  expect(await shown()).toEqual(['one']);
  vi.setSystemTime(Date.now() + days * A_DAY);
  await tidyPendingPhotos();
  expect([await shown(), await filesLeft()]).toEqual([[], 0]);
  vi.useRealTimers();
});

test('a photo that arrives while the next user logs in is still there for its author', async () => {
  const asked = Promise.withResolvers<void>();
  const answer = Promise.withResolvers<object>();
  await startClient({
    server({ fsbmt }) {
      if (!fsbmt) return {};
      asked.resolve();
      return answer.promise;
    },
  });
  await save('one');
  const sending = hasCalls(true);
  await asked.promise;
  const { id: userId, endpoint } = getPMO();
  clearPMO();
  answer.resolve({});
  await sending;
  await setPMO({ userId, endpoint });
  await tidyPendingPhotos();
  expect([await shown(), await filesLeft()]).toEqual([['one'], 1]);
});

test('a photo goes with the upload that the user deletes', async () => {
  await startClient();
  await save('one', 'two');
  const [first] = await getCalls();
  await delTransact(first!.reqId);
  await vi.waitFor(async () => expect(await shown()).toEqual(['two waits']));
  expect(await filesLeft()).toBe(1);
});

test('a photo of a machine doesn’t show at the work order that has the same number', async () => {
  await startClient();
  const machine = { ...order(), numberedAs: 'equipment ' };
  const { alongside } = await uploadPhotos(machine, [photo('one')]);
  await commit(alongside);
  expect(await filesOfRecord(machine)).toHaveLength(1);
  expect(await filesOfRecord(order())).toEqual([]);
});

test('no two photos of a record have the same number', async () => {
  await startClient();
  const draws = [0.5, 0.5, 0.35, 0.5, 0.35, 0.2];
  const random = vi.spyOn(Math, 'random').mockImplementation(() => draws.shift()!);
  const listed = '17500000000';
  const { writes } = await uploadPhotos(order([{ uniqueDocumentId: listed }]), [
    photo('one'),
    photo('two'),
  ]);
  random.mockRestore();
  const ids = writes.map(({ parameters }) => parameters['doid']);
  expect(new Set([...ids, listed]).size).toBe(3);
});

test('phones that don’t know of each other’s photos don’t give them the same number', async () => {
  await startClient();
  const ids = new Set<unknown>();
  for (let phone = 0; phone < 200; phone += 1) {
    const { writes } = await uploadPhotos(order(), [photo('one')]);
    ids.add(writes[0]!.parameters['uniqueDocumentId']);
  }
  expect(ids.size).toBe(200);
});

test('a photo of a record with a long number is known again where the server lists its id as a number', async () => {
  await startClient();
  const id = '98765432';
  const { writes, alongside } = await uploadPhotos(order([], id), [photo('one')]);
  await commit(alongside);
  const sent = String(writes[0]!.parameters['uniqueDocumentId']);
  const listed = JSON.parse(`{"notes":"one","uniqueDocumentId":${sent}}`) as object;
  expect(await filesOfRecord(order([listed], id))).toHaveLength(1);
});

const position = { latitude: 45.5, longitude: -122.6 };

test.each([
  ['that tenants see', { isPublic: true }, '17', { dprtof: 'WOTenDisp', usrcmt: 'Wet' }],
  ['without a word', { comment: '' }, '17', { fsbmt: 'AddDocument', phototyp: 'T' }],
  ['of a place', { position }, '17', position],
  ['for a record made here', {}, 'VANTROIDENTWOID1VANTROIDENTWOID', {}],
])('what the server is told of a photo %s', async (_, changes, id, told) => {
  await startClient();
  const { writes } = await uploadPhotos(order([], id), [{ ...photo('Wet'), ...changes }]);
  const { parameters, pending } = writes[0]!;
  expect(parameters).toMatchObject(told);
  for (const name of ['dprtof', 'latitude']) expect(name in parameters).toBe(name in told);
  expect('usrcmt' in parameters).toBe(!('comment' in changes));
  expect(String(parameters['dtitle']).startsWith('17 : ')).toBe(id === '17');
  expect(pending?.includes('[45.5,-122.6]')).toBe('latitude' in told);
});
