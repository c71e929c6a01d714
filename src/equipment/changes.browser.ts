import { beforeEach, expect, test } from 'vitest';
import { locationCodes } from '../buildings/locations/location-codes.ts';
import { delTransact, getCalls, getRefusedCalls, sendAgain } from '../core/queue/queue.ts';
import { addition } from '../core/queue/touched-parts.ts';
import { setOnline } from '../core/requests/online.ts';
import { setKV } from '../core/store/store.ts';
import { device } from '../device/bridge.ts';
import { sayChange } from '../kit/say-change.ts';
import { create, save } from '../records/save.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { untilNoneWaits } from '../testing/refusals.ts';
import { addCode, addEquipment, deleteCodes, deleteEquipment, saveEquipment } from './changes.ts';
import { removeCode } from './doors/changes.ts';
import { decodeEquipment, type Equipment } from './equipment.ts';
import { layouts, type Layout } from './fields/layout.ts';
import { changed, enteredIn } from './form/entered.ts';
import { refreshAfterChanges } from './refresh-after-changes.ts';
import {
  downloadEquipment,
  findEquipment,
  getEquipmentById,
  renewEquipment,
  rebaser,
} from './loaders.ts';
import {
  allEquipment,
  belongingsOf,
  equipmentCodes,
  equipmentIn,
  equipmentKey,
} from './repository.ts';
import { registerRebaser } from '../core/queue/sending/rebase.ts';
registerRebaser('equipment', async () => rebaser);

const PUMP = {
  id: '71',
  externalMapping: 0,
  name: 'Pump',
  categoryId: 7,
  categoryName: 'Pumps',
  status: 'Mothballed',
  critical: 'true',
  location: { buildingId: 5, locationId: 50, floor: '1', floorId: 501, suite: 'Gone' },
  details: { make: 'Acme', vendorId: 99, vendorName: 'Former Vendor', purchasedOn: 'spring 2019' },
  qrCodes: [{ externalKey: 'P1' }],
  odd: 'kept',
};
const ID = 'VANTROEQID1VANTROEQID';
const NEW = decodeEquipment({ name: 'New', categoryId: 7, location: { buildingId: 5 } });
const group = (...equipment: object[]) => ({
  equipmentData: [{ categoryId: 7, categoryName: 'Pumps', equipment }],
});

let reply: unknown;
let sessionLives: boolean;
beforeEach(async () => {
  reply = group(PUMP);
  sessionLives = true;
  await startClient({
    server: ({ subTT, fsbmt }) =>
      fsbmt ? undefined : subTT?.startsWith('GetEq') ? reply : { success: sessionLives },
  });
  await setKV(
    equipmentCodes.key,
    JSON.stringify({ qrData: [{ qrCode: 'P1', equipmentId: 71, buildingId: 5 }] }),
  );
});
async function add(entered = NEW): Promise<void> {
  const { record, writes } = addEquipment(ID, entered);
  await create(allEquipment, record, writes);
}
const names = async () => (await equipmentIn('5').rows.read())?.map(({ name }) => name);
const pump = async () => (await allEquipment.read('71'))!;

async function lastSent(): Promise<Readonly<Record<string, unknown>>> {
  return (await getCalls()).at(-1)!.write!.parameters;
}

const rename = (name: string) => (stored: Equipment) =>
  changed(stored, { ...enteredIn(stored), name }, undefined);

test('What the user has not touched is sent as it came, and stays', async () => {
  await downloadEquipment('5');
  await saveEquipment(await pump(), rename('Big Pump'), [], []);
  expect(await lastSent()).toMatchObject({
    equip_id: '71',
    site_id: '5',
    qorequipname: 'Big Pump',
    status: 'Mothballed',
    qorequiplocid: '501',
    vndr: '99',
    purchased: 'spring 2019',
  });
  expect(await pump()).toMatchObject({
    odd: 'kept',
    details: { vendorName: 'Former Vendor' },
    location: { suite: 'Gone' },
  });
  expect(await names()).toEqual(['Big Pump']);
});

test('A refresh takes back nothing that is still to be sent, and an odd reply nothing at all', async () => {
  await downloadEquipment('5');
  await saveEquipment(await pump(), rename('Big Pump'), [], []);
  await add();
  await downloadEquipment('5');
  expect((await names())?.toSorted()).toEqual(['Big Pump', 'New']);
  expect(await allEquipment.read(ID)).toMatchObject({ name: 'New' });

  for (const odd of [{}, { equipmentData: [] }]) {
    reply = odd;
    await downloadEquipment('5');
  }
  for (const odd of ['<html>Maintenance</html>', { success: false }]) {
    reply = odd;
    // The third attempt would follow after seconds: the signal ends the read before that.
    const reading = downloadEquipment('5', { signal: AbortSignal.timeout(500) });
    await expect(reading).rejects.toThrow();
  }
  expect((await names())?.toSorted()).toEqual(['Big Pump', 'New']);
});

test.each([null, undefined, 5])(
  'With %j in the place of its machines a category stays as it was',
  async (odd) => {
    const fans = {
      categoryId: 8,
      equipment: [{ id: 81, name: 'Fan', location: { buildingId: 5 } }],
    };
    const pumps = { ...group(PUMP).equipmentData[0]!, equipment: [PUMP] as unknown };
    reply = { equipmentData: [pumps, fans] };
    await downloadEquipment('5');
    pumps.equipment = odd;
    fans.equipment = [];
    await downloadEquipment('5');
    fans.equipment = [{ id: 82, name: 'Big Fan', location: { buildingId: 5 } }];
    await downloadEquipment('5');
    expect(await names()).toEqual(['Pump', 'Big Fan']);
    expect(await pump()).toMatchObject({ name: 'Pump' });
  },
);

test('A machine that has moved is found where it is now, stays when its old building is read anew, and can lose its code', async () => {
  await downloadEquipment('5');
  reply = group();
  await downloadEquipment('6');
  reply = { equipmentData: [{ ...PUMP, location: { buildingId: 6 } }] };
  await renewEquipment('71');
  const idsIn = (buildingId: string) => equipmentIn(buildingId).rows.ids();
  expect([await idsIn('5'), await idsIn('6')]).toEqual([[], ['71']]);
  reply = group({ id: 72, location: { buildingId: 5 } });
  await downloadEquipment('5');
  expect(await pump()).toMatchObject({ name: 'Pump', buildingId: '6' });
  expect(await belongingsOf('5')).not.toContain(equipmentKey('71'));
  await deleteCodes(await pump(), ['P1']);
  expect(await equipmentCodes.find('P1')).toBeUndefined();
});

test('A no of the server means that it has none, but not from a session that has ended', async () => {
  reply = { success: false };
  expect(await findEquipment(getEquipmentById('71'))).toEqual([]);
  sessionLives = false;
  await expect(findEquipment(getEquipmentById('71'))).rejects.toThrow();
});

test('Saving where no equipment is stored keeps the record, and the building still counts as not downloaded', async () => {
  const unknown = decodeEquipment(PUMP);
  await saveEquipment(unknown, rename('Big Pump'), [], []);
  expect(await names()).toBeUndefined();
  expect(await pump()).toMatchObject({ name: 'Big Pump' });
  // It is removed with its building all the same.
  expect(await belongingsOf('5')).toContain(equipmentKey('71'));
});

test('A deleted record is found no more, nor by its codes', async () => {
  await downloadEquipment('5');
  await addCode(await pump(), 'P2');
  expect(await equipmentCodes.find('P2')).toMatchObject({ equipmentId: '71' });
  await deleteEquipment(await pump());
  expect(sayChange((await getCalls()).at(-1)!)).toBe('Deleted equipment “Pump”');
  expect(await allEquipment.read('71')).toBeUndefined();
  expect(await names()).toEqual([]);
  expect([...(await equipmentCodes.all()).keys()]).toEqual([]);
  await downloadEquipment('5');
  expect(await names()).toEqual([]);
});

test('A machine made here is deleted after its photo has arrived, also once it has a number', async () => {
  await add();
  const photo = {
    parameters: { fsbmt: 'AddEquipmentDocument' },
    touches: addition('photo'),
    enclosed: { photo: await device.files.write(new File(['.'], 'photo')) },
  } as const;
  const made = (await allEquipment.read(ID))!;
  await save(allEquipment, made, photo);
  await deleteEquipment({ ...made, id: '72', serviceRequestId: '72' });
  const inOrder = (await getCalls()).map(({ fsbmt }) => fsbmt);
  expect(inOrder).toEqual(['submitEquip', 'AddEquipmentDocument', 'deleteEquip']);
});

test('Equipment made here is named by its placeholder until the server has its own copy', async () => {
  await add();
  expect(await lastSent()).toMatchObject({ extMappings: 1, equip_id_externalKey: ID });
  await addCode((await allEquipment.read(ID))!, 'N1');
  const sent = await lastSent();
  expect(sent).not.toHaveProperty('equip_id');
  expect(JSON.parse(String(sent['extMappingJSON']))).toMatchObject([{ externalMapping: ID }]);
});

test.each<[string, string, string]>([
  ['refused', 'deleteEquip', 'P1'],
  ['refused', 'removeQrCode', 'D1'],
  ['given up without a network', 'deleteEquip', 'P1'],
])('A label is not free once its removal was %s (%s)', async (how, fsbmt, code) => {
  const codes = [{ qrCode: code, equipmentId: 71, buildingId: 5, floorId: 50 }];
  let isOnline = how === 'refused';
  const server = (asked: Asked) => {
    if (!isOnline) return undefined;
    if (asked.subTT?.startsWith('GetQrCodes')) return { qrData: codes };
    return asked.subTT === 'GetEquipmentById' ? group(PUMP) : { success: asked.fsbmt !== fsbmt };
  };
  await startClient({ server });
  refreshAfterChanges();
  const list = fsbmt === 'deleteEquip' ? equipmentCodes : locationCodes;
  await setKV(list.key, JSON.stringify({ qrData: codes }));
  if (fsbmt === 'deleteEquip') await deleteEquipment(decodeEquipment(PUMP));
  else await removeCode((await locationCodes.find(code))!);
  expect(await list.find(code)).toBeUndefined();

  if (isOnline) await untilNoneWaits();
  else {
    await delTransact((await getCalls())[0]!.reqId);
    isOnline = true;
    setOnline(false);
    setOnline(true);
  }
  await expect.poll(() => list.find(code)).toBeDefined();
});

test('A label that is refused at first stands for its machine once it was sent again', async () => {
  let isLocked = true;
  await startClient({
    server({ subTT = '', fsbmt }) {
      if (fsbmt) return { success: !isLocked };
      const qrData = isLocked ? [] : [{ qrCode: 'P2', equipmentId: 71, buildingId: 5 }];
      return subTT.startsWith('GetQrCodes') ? { qrData } : group(PUMP);
    },
  });
  refreshAfterChanges();
  await addCode(decodeEquipment(PUMP), 'P2');
  await untilNoneWaits();
  await expect.poll(() => equipmentCodes.find('P2')).toBeUndefined();
  isLocked = false;
  await sendAgain((await getRefusedCalls())[0]!.reqId);
  await expect.poll(() => equipmentCodes.find('P2')).toBeDefined();
});

test('A machine whose deletion is refused at first is gone once that was sent again', async () => {
  let isLocked = true;
  await startClient({
    server({ subTT = '', fsbmt }) {
      if (fsbmt) return { success: !isLocked };
      const qrData = isLocked ? [{ qrCode: 'P1', equipmentId: 71, buildingId: 5 }] : [];
      if (subTT === 'GetEquipmentById') return { equipmentData: [PUMP] };
      return subTT.startsWith('GetQrCodes') ? { qrData } : group(PUMP);
    },
  });
  refreshAfterChanges();
  await downloadEquipment('5');
  await deleteEquipment(await pump());
  await untilNoneWaits();
  await findEquipment(getEquipmentById('71'));
  expect(await names()).toEqual(['Pump']);
  await expect.poll(() => equipmentCodes.find('P1')).toBeDefined();

  isLocked = false;
  await sendAgain((await getRefusedCalls())[0]!.reqId);
  await expect.poll(names).toEqual([]);
  expect(await allEquipment.read('71')).toBeUndefined();
  await expect.poll(() => equipmentCodes.find('P1')).toBeUndefined();
});

test('A refused machine keeps its label until its author deletes it, and leaves nothing to decide about', async () => {
  const qrData = [{ qrCode: 'P1', equipmentId: 71, buildingId: 5 }];
  await startClient({
    server: ({ fsbmt, subTT }) =>
      subTT?.startsWith('GetQrCodes') ? { qrData } : { success: !fsbmt },
  });
  refreshAfterChanges();
  await add();
  await addCode((await allEquipment.read(ID))!, 'N1');
  await untilNoneWaits();
  expect(await getRefusedCalls()).toHaveLength(2);
  await expect.poll(() => equipmentCodes.find('P1')).toBeDefined();
  expect(await equipmentCodes.find('N1')).toMatchObject({ equipmentId: ID });
  await deleteEquipment((await allEquipment.read(ID))!);
  expect([await getRefusedCalls(), await getCalls()]).toEqual([[], []]);
  expect(await equipmentCodes.find('N1')).toBeUndefined();
});

test('A new machine that its author deletes before the server refuses it leaves nothing to decide about', async () => {
  let isOnline = false;
  await startClient({ server: ({ fsbmt }) => (isOnline ? { success: !fsbmt } : undefined) });
  await add();
  await addCode((await allEquipment.read(ID))!, 'N1');
  await deleteEquipment((await allEquipment.read(ID))!);
  expect(await getCalls()).toHaveLength(3);
  isOnline = true;
  await untilNoneWaits();
  expect(await getRefusedCalls()).toEqual([]);
});

test("An organization's own fields take the place of the usual ones", async () => {
  const layout = {
    id: '4',
    categories: ['7'],
    sections: [{ id: 's', name: 'S', udfs: [{ id: 'udf_1', widgetType: 'Text', label: 'L' }] }],
  };
  await setKV(layouts.key, JSON.stringify({ layoutData: [layout] }));
  const [own] = (await layouts.read()) as [Layout];
  const blank = decodeEquipment({ categoryId: 7, location: { buildingId: 5 } });
  const entered = { ...enteredIn(blank), name: 'New', own: { udf_1: 'typed' } };
  await add(changed(blank, entered, own));
  const sent = await lastSent();
  expect(sent).toMatchObject({ fcid: '4', udf_1: 'typed', eqnotes: '' });
  expect(sent).not.toHaveProperty('make');
});

test('Equipment that was changed here is read anew once the server has the change', async () => {
  const photo = { uniqueDocumentId: '9' };
  await startClient({
    server: ({ subTT }) =>
      subTT === 'GetEquipmentById'
        ? { equipmentData: [{ ...PUMP, name: 'Big Pump', documents: [photo] }] }
        : {},
  });
  refreshAfterChanges();
  await saveEquipment(decodeEquipment(PUMP), rename('Big Pump'), [], []);
  await expect.poll(async () => (await pump()).documents).toEqual([photo]);
});

test('A machine is gone only if the server still finds another one', async () => {
  const fan = { ...PUMP, id: '72' };
  let found: object[] = [];
  await startClient({
    server: ({ subTT, equip_id: id }) =>
      subTT === 'GetEquipmentById'
        ? { equipmentData: id === fan.id ? found : [] }
        : group(PUMP, fan),
  });
  await downloadEquipment('5');
  await expect(renewEquipment('71')).rejects.toThrow();
  found = [fan];
  expect(await renewEquipment('71')).toBeUndefined();
});
