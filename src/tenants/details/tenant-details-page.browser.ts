import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { getRefusedCalls, hasCalls, sendAgain } from '../../core/queue/queue.ts';
import { setPMO } from '../../core/session/session.ts';
import { provide } from '../../device/bridge.ts';
import { currentPage, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { getFile } from '../../photos/files/server-files.ts';
import { registerPhotos } from '../../photos/register.ts';
import { lastPosition } from '../../records/position/position.ts';
import { create } from '../../records/save.ts';
import { aChange } from '../../testing/change.ts';
import { startClient, type Asked } from '../../testing/client.ts';
import { find, shows } from '../../testing/screen.ts';
import { registerWorkOrders } from '../../workorders/register.ts';
import { workOrders } from '../../workorders/repository.ts';
import { decodeWorkOrder } from '../../workorders/work-order.ts';
import { saveNote } from '../notes.ts';
import { registerTenants } from '../register.ts';
import { renewTenant } from '../renew.ts';
import { addOrder } from '../repository.ts';
import { decodeOrder, decodeTenant } from '../tenant.ts';

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerPhotos();
registerTenants();
registerWorkOrders();

const rows = (id: string) => find(id)!.querySelectorAll(':scope > li').length;

let tenantId = 0;
async function open(server?: (answered: Promise<void>, asked: Asked) => unknown) {
  const { promise, resolve } = Promise.withResolvers<void>();
  await startClient({
    session: { showTenantComm: true },
    server: (asked) => server?.(promise, asked),
  });
  await resetTo('pageMenu');
  const tenant = decodeTenant({ id: (tenantId += 1), partyId: 9, name: 'Acme' });
  await transition('pageTenantDetails', { tenant, building: { id: '11', name: 'Tower' } });
  return { answer: resolve, tenant };
}

const orders = Array.from({ length: 25 }, (_, index) => ({
  serviceRequestId: index + 1,
  categoryIssue: `Leak ${index}`,
  alert: index % 10 === 0,
}));
const told = (more: object = {}) => ({
  contactManager: {
    buildings: [{ id: 11, tenants: [{ id: tenantId, contacts: [], workOrders: orders, ...more }] }],
  },
});

test('what is critical is one tap away, and the rest ten by ten', async () => {
  await open(() => told());
  await shows('dashboardWorkOrders', '3');
  expect(find('wosCount')!.textContent).toBe('25');
  find('dashboardWorkOrders')!.focus();
  find('dashboardWorkOrders')!.click();
  await shows('wosActiveCount', 'Critical (3)');
  // Users of a screen reader or a keyboard continue there.
  expect(document.activeElement!.tagName).toBe('H1');
  expect(find('news')!.innerText).toContain('Work Orders shown');
  expect(rows('tenantDetWOListContent')).toBe(3);
  find('woTenantFilter')!.click();
  await shows('wosActiveCount', 'All (25)');
  for (const count of [10, 20, 25]) {
    expect(rows('tenantDetWOListContent')).toBe(count);
    find('tenantDetWOListContent')!
      .parentElement!.querySelector<HTMLElement>(':scope > button')
      ?.click();
  }
});

test('the only critical certificate opens at once, and several are listed', async () => {
  const certificate = { title: 'Insurance', status: 'orange', alert: true };
  let cois: object[] = [certificate];
  await open(() => told({ cois }));
  await shows('dashboardCoi', 'Non-compliant');
  find('dashboardCoi')!.click();
  await shows('coiStatus', 'Non-compliant');
  history.back();
  await shows('dashboardCoi', 'Non-compliant');

  cois = [certificate, { ...certificate, status: 'red' }, { title: 'Old', status: 'green' }];
  await open(() => told({ cois }));
  await shows('dashboardCoi', 'Expired');
  find('dashboardCoi')!.click();
  await shows('isCois', 'Critical COIs (2)');
});

test('where nothing is critical, a tap leads to the rest', async () => {
  await open(() => told({ leases: [{ title: 'Suite 120' }, { title: 'Suite 130' }] }));
  await shows('dashboardWorkOrders', '3');
  find('tenantDetDocs')!.click();
  await shows('isLease', 'Leases (2)');
  find('leasesTenantFilter')!.click();
  await shows('isLease', 'No Critical Leases');
  await page.getByRole('button', { name: 'Show All (2)' }).click();
  await shows('isLease', 'Leases (2)');
});

test('an answer that comes late changes the data, and not what the user looks at', async () => {
  const { answer } = await open(async (answered) => {
    await answered;
    return told({ notes: [{ details: 'Renewal' }] });
  });
  await shows('tenantDetails', 'Take a Note');
  find('tenantDetNotes')!.click();
  await shows('tenantDetails', 'Loading tenant details');
  const field = find('txtSaveNote') as HTMLTextAreaElement;
  field.value = 'Half a thought';
  field.dispatchEvent(new InputEvent('input'));
  answer();
  await shows('tenantDetNotesHistory', 'Renewal');
  expect(field.isConnected && field.value).toBe('Half a thought');
});

test('nobody is told that there is nothing when nothing is known', async () => {
  await open();
  for (const id of ['dashboardWorkOrders', 'dashboardCoi', 'dashboardLease']) {
    await shows(id, 'Not known');
  }
  for (const tab of ['tenantDetWO', 'tenantDetContacts', 'tenantDetDocs', 'tenantDetNotes']) {
    find(tab)!.click();
    await shows('tenantDetails', 'Not on this device yet');
  }
});

test('a file that took long doesn’t come up once the user has turned to another tab', async () => {
  const photo = Promise.withResolvers<Blob>();
  const documents = [{ isPhoto: true, link: '/slow.png', smallPhoto: '/slow.png' }];
  await open((_, { subTT }) => (subTT ? told({ documents }) : photo.promise));
  await shows('tenantDetails', 'Take a Note');
  find('tenantDetDocs')!.click();
  await shows('isDocuments', 'Other Documents (1)');
  find('tenantDetOtherDocsBlock')!.querySelector('button')!.click();
  find('tenantDetNotes')!.click();
  photo.resolve(new Blob(['photo'], { type: 'image/png' }));
  await getFile('/slow.png');
  await new Promise((opened) => setTimeout(opened, 100));
  expect(currentPage()).toBe('pageTenantDetails');
});

test('a note and a work order that the server has refused stay with the tenant, also while they wait once more', async () => {
  let now = Date.now();
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  const notes = [{ details: 'Renewal' }];
  let isOnline = true;
  const { tenant } = await open((_, { fsbmt }) => {
    if (isOnline) return fsbmt ? { success: false } : told({ notes });
  });
  await shows('tenantDetails', 'Take a Note');
  find('tenantDetNotes')!.click();
  await saveNote(tenant, '11', { text: 'New carpet', isMeeting: false }, [], []);
  await shows('tenantDetNotesHistory', 'Waiting to be sent');
  const id = 'VANTROIDENTWOID1VANTROIDENTWOID';
  const order = decodeWorkOrder({ serviceRequestId: id, externalMapping: id, details: 'Leak' });
  await create(workOrders, order, aChange({ subTT: 'NewWO' }), (created) =>
    addOrder(decodeOrder(created), tenant.id, '11'),
  );
  for (let tries = 0; tries < 4; tries += 1) {
    now += 30_000;
    await hasCalls(true);
  }
  await shows('tenantDetNotesHistory', 'Refused');
  await renewTenant(tenant.id, '11');
  await shows('tenantDetNotesHistory', 'New carpet');
  await vi.waitFor(() => expect(rows('tenantDetNotesHistory')).toBe(2));
  await shows('notesCount', '2');
  await shows('wosCount', '26');
  find('tenantDetWO')!.click();
  await shows('tenantDetWOListContent', 'New work order “Leak”');
  await shows('tenantDetWOListContent', 'Refused');
  const shownOrders = rows('tenantDetWOListContent');

  isOnline = false;
  await sendAgain(...(await getRefusedCalls()).map(({ reqId }) => reqId));
  await shows('tenantDetWOListContent', 'Waiting to be sent');
  expect(rows('tenantDetWOListContent')).toBe(shownOrders);
  find('tenantDetNotes')!.click();
  await shows('tenantDetNotesHistory', 'Waiting to be sent');
  expect(rows('tenantDetNotesHistory')).toBe(2);
});

test('a photo can say where it was taken', async () => {
  const here = { latitude: 45.5, longitude: -122.6 };
  await open();
  provide({ location: { follow: (tell) => tell(here) } });
  await setPMO({ userId: 7, hasGeolocationAgreement: true });
  expect(lastPosition()).toEqual(here);
});
