import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { delTransact, getCalls, hasCalls } from '../core/queue/queue.ts';
import { device } from '../device/bridge.ts';
import { followUploads } from '../photos/pending-photos.ts';
import { create } from '../records/save.ts';
import { aChange, queuedParameters } from '../testing/change.ts';
import { startClient, type Asked } from '../testing/client.ts';
import { workOrders } from '../workorders/repository.ts';
import { decodeWorkOrder } from '../workorders/work-order.ts';
import { saveNote } from './notes.ts';
import { savePhoto } from './photos.ts';
import { renewRoster, renewTenant } from './renew.ts';
import { addOrder, roster, tenancy } from './repository.ts';
import { decodeOrder, decodeTenant } from './tenant.ts';

followUploads();

const ACME = decodeTenant({ id: 7, partyId: 907, name: 'Acme' });
const NOTE = { text: 'Call on Monday', isMeeting: true };

/** The server's data, which calls from the phone change. */
let notes: object[];
let documents: object[];
let tenants: object[];
let isDown: boolean;
beforeEach(() => {
  [notes, documents, tenants, isDown] = [
    [{ details: 'Renewal' }],
    [],
    [{ id: 7 }, { id: 8 }],
    false,
  ];
});

function server(asked: Asked): unknown {
  if (asked['fsbmt'] && isDown) return undefined;
  if (asked['fsbmt'] === 'doAddTenantNote') {
    notes = [{ details: asked['histnote'] }, ...notes];
    return {};
  }
  if (asked['fsbmt'] === 'doAddTenantDocument') {
    documents = [{ isPhoto: true, notes: asked['usrcmt'], link: '/1.jpg' }];
    return {};
  }
  const told = asked['tnt'] ? [{ id: 7, contacts: [], notes, documents }] : tenants;
  return { contactManager: { buildings: [{ id: 11, tenants: told }] } };
}

const seen = async () => {
  const { notes, documents } = await tenancy('7', '11').read();
  return [
    notes.map(({ details }) => details),
    documents.map((file) => [file.notes, file.isWaiting]),
  ];
};

test('a note and a photo stand with the tenant once, from the moment they are saved', async () => {
  await startClient({ server, session: { manualSyncEnabled: true } });
  await renewTenant('7', '11');
  expect(await seen()).toEqual([['Renewal'], []]);

  isDown = true;
  await saveNote(ACME, '11', NOTE, [], []);
  const address = await device.files.write(new File(['…'], 'a.jpg'));
  await savePhoto(ACME, '11', { address, comment: 'Stain' }, []);
  const [note, photo] = await queuedParameters();
  expect(note).toMatchObject({ pid: '907', histnote: NOTE.text, meetingNote: 1 });
  expect(photo).toMatchObject({ doid: '907', usrcmt: 'Stain' });
  expect(photo!['dtitle']).toMatch(/^Photo_from_mobile_.+a\.jpg$/);
  const waiting = [[NOTE.text, 'Renewal'], [['Stain', true]]];
  expect(await seen()).toEqual(waiting);
  await renewTenant('7', '11');
  expect(await seen()).toEqual(waiting);

  isDown = false;
  await hasCalls(true);
  await vi.waitFor(async () => expect(await seen()).toEqual([waiting[0], [['Stain', undefined]]]));
  const here = async () => (await device.files.have([address]))[0];
  expect(await here()).toBe(true);
  await renewTenant('7', '11');
  expect(await seen()).toEqual([waiting[0], [['Stain', undefined]]]);
  expect(await here()).toBe(false);
});

test('a new work order counts with its tenant until its author deletes it', async () => {
  tenants = [{ id: 7, workOrders: 2 }];
  isDown = true;
  await startClient({ server });
  await renewRoster('11');
  const counted = async () => (await roster('11').read())!.map((tenant) => tenant.workOrders);
  const id = 'VANTROIDENTWOID1VANTROIDENTWOID';
  const order = decodeWorkOrder({ serviceRequestId: id, externalMapping: id });
  await create(workOrders, order, aChange({ subTT: 'NewWO' }), (created) =>
    addOrder(decodeOrder(created), '7', '11'),
  );
  expect(await counted()).toEqual([3]);
  await delTransact((await getCalls())[0]!.reqId);
  await vi.waitFor(async () => expect(await counted()).toEqual([2]));
});

test('who has left the building leaves its roster with all that is kept of them', async () => {
  await startClient({ server });
  await renewRoster('11');
  await renewTenant('7', '11');
  expect((await tenancy('7', '11').read()).isRead).toBe(true);
  tenants = [{ id: 8 }];
  await renewRoster('11');
  expect((await roster('11').read())!.map(({ id }) => id)).toEqual(['8']);
  expect(await tenancy('7', '11').read()).toMatchObject({ isRead: false, notes: [] });
});

test.each([null, 5, undefined])(
  'with %j in the place of a list it stays as it was',
  async (odd) => {
    const lists = ['workOrders', 'contacts', 'notes', 'leases', 'cois', 'documents'];
    const told = (value: (name: string) => unknown) =>
      Object.fromEntries(lists.map((name) => [name, value(name)]));
    let tenant = told(() => [{}]);
    const answer = () => ({
      contactManager: { buildings: [{ id: 11, tenants: [{ id: 7, ...tenant }] }] },
    });
    await startClient({ server: answer });
    await renewTenant('7', '11');
    const counts = async () => {
      const { workOrders, contacts, notes, leases, certificates, documents } = await tenancy(
        '7',
        '11',
      ).read();
      return [workOrders, contacts, notes, leases, certificates, documents].map(
        (all) => all.length,
      );
    };
    tenant = told((name) => (name === 'leases' ? [] : odd));
    await renewTenant('7', '11');
    expect(await counts()).toEqual([1, 1, 1, 0, 1, 1]);
  },
);

test.each([
  [{}],
  [{ id: 12, tenants: [] }],
  [{ id: 11 }],
  [{ id: 11, tenants: [] }],
  [{ id: 11, tenants: null }],
])('an answer with %j for the building takes nothing away', async (building) => {
  let buildings: object[] = [{ id: 11, tenants: [{ id: 7 }] }];
  await startClient({ server: () => ({ contactManager: { buildings } }) });
  await renewRoster('11');
  buildings = [building];
  await renewRoster('11');
  expect(await roster('11').read()).toHaveLength(1);
});

test.each([
  {},
  { buildings: null },
  { buildings: [] },
  { buildings: [{ id: 11 }] },
  { buildings: [{ id: 11, tenants: null }] },
])('a first answer with %j is a building without tenants', async (contactManager) => {
  await startClient({ server: () => ({ contactManager }) });
  await renewRoster('11');
  expect(await roster('11').read()).toEqual([]);
});

test.each([{}, { contacts: null }, { contacts: '' }, { contacts: {} }])(
  'a tenant who comes with %j has no contacts, unless some are known',
  async (sent) => {
    let tenant: object = { id: 7, ...sent };
    const answer = () => ({ contactManager: { buildings: [{ id: 11, tenants: [tenant] }] } });
    await startClient({ server: answer });
    await renewTenant('7', '11');
    expect(await tenancy('7', '11').read()).toMatchObject({ isRead: true, contacts: [] });
    tenant = { id: 7, contacts: [{ id: 1 }] };
    await renewTenant('7', '11');
    tenant = { id: 7, ...sent };
    await renewTenant('7', '11');
    expect((await tenancy('7', '11').read()).contacts).toHaveLength(1);
  },
);

test('a work order leaves its tenant a day after the server has left out the empty list', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  let tenant: object = { id: 7, contacts: [], workOrders: [{ serviceRequestId: 1 }] };
  const answer = () => ({ contactManager: { buildings: [{ id: 11, tenants: [tenant] }] } });
  await startClient({ server: answer });
  const orders = async () => {
    await renewTenant('7', '11');
    return (await tenancy('7', '11').read()).workOrders.length;
  };
  expect(await orders()).toBe(1);
  tenant = { id: 7, contacts: [] };
  expect(await orders()).toBe(1);
  vi.setSystemTime(Date.now() + 25 * 60 * 60 * 1000);
  expect(await orders()).toBe(0);
});
