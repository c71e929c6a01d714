import { expect, test } from 'vitest';
import { getCalls } from '../core/queue/queue.ts';
import { aChange } from '../testing/change.ts';
import { startClient } from '../testing/client.ts';
import { getPropsReqPM } from '../core/queue/write.ts';
import { create, save, type Editable, type EditableKind } from './save.ts';

const KIND: EditableKind<Editable> = {
  subTT: 'UpdateWO',
  bucket: () => 'workorders',
  key: (id) => `wo_${id}`,
  change: async () => [],
  add: () => [],
};

test.each<[string, Partial<EditableKind<Editable>>, string]>([
  ['has nothing to say', {}, 'ticked=1,2&subTT=UpdateWO&sr=17&id_site=40&'],
  [
    'has its own names',
    { subTT: 'UpdateIns', site: 'site_id' },
    '&subTT=UpdateIns&sr=17&site_id=40&',
  ],
  ['repeats the names of lists', { useDoubleNames: true }, 'ticked=1&ticked=2&'],
])('a write goes out as its kind of record wants it: one that %s', async (_, own, part) => {
  await startClient();
  const record = { serviceRequestId: '17', externalMapping: '', fcode: '', buildingId: '40' };
  await save({ ...KIND, ...own }, record, aChange({ ticked: [1, 2] }));
  const [call] = await getCalls();
  expect(call!.url).toContain(part);
});

test.each<[string, Partial<EditableKind<Editable>>, object, object]>([
  [
    'has nothing to say',
    {},
    { servlet: 'OBMB', parameters: { sr_externalMapping: 'VANTRO1', id_site: '40' } },
    { parameters: { extMappingJSON: expect.stringContaining('"sr"'), id_site: '40' } },
  ],
  [
    'has its own names, and says the building once',
    {
      placeholderAs: 'impId_externalKey',
      isSiteSentOnce: true,
      reference: ({ serviceRequestId: id }) => ({ name: 'impId', objectType: 'IMPAIRMENT', id }),
    },
    { parameters: { impId_externalKey: 'VANTRO1', id_site: '40' } },
    { parameters: expect.not.objectContaining({ id_site: '40' }) },
  ],
  [
    'sends new ones elsewhere',
    { creationReq: getPropsReqPM },
    { servlet: 'OBMBPM' },
    { servlet: 'OBMB' },
  ],
])('a new record goes out before what follows on it: one that %s', async (_, own, ...sent) => {
  await startClient();
  const record = { serviceRequestId: 'VANTRO1', externalMapping: '', fcode: '', buildingId: '40' };
  await create({ ...KIND, ...own }, record, [
    { ...aChange({ subTT: 'NewOne' }), enclosed: { template: '{}' } },
    aChange(),
  ]);
  const calls = (await getCalls()).map(({ write }) => write);
  expect(calls).toMatchObject(sent);
  expect(calls).toMatchObject([
    { creates: 'VANTRO1', enclosed: { template: '{}' }, parameters: { subTT: 'NewOne' } },
    { parameters: { subTT: 'UpdateWO' } },
  ]);
});
