import { expect, test, vi } from 'vitest';
import { getKV, getKVs } from '../core/store/store.ts';
import { device } from '../device/bridge.ts';
import { followUploads } from '../photos/pending-photos.ts';
import { startRun } from '../sync/engine/run.ts';
import { startClient } from '../testing/client.ts';
import { loadTenants } from './load-tenant-center.ts';
import { savePhoto } from './photos.ts';
import { readRoster, rosterKeys, tenancy, tenantKey, tenantKeys } from './repository.ts';
import { decodeTenant } from './tenant.ts';

test('a tenant’s people and papers come with the tenant, and go once the server lists them no more', async () => {
  let tenants = [7, 8];
  const contacts = [{ id: 1, nameFirst: 'Ann' }];
  let asked = 0;
  await startClient({
    server({ subTT, countsOnly, showContacts, showNotes }) {
      if (subTT === 'GetBuildingUpdates') {
        return { hashcode: 1, data: [11, 12].map((buildingId) => ({ buildingId, hashCode: 1 })) };
      }
      if (!countsOnly) asked += 1;
      const rows = tenants.map((id) => ({
        id,
        name: `Tenant ${id}`,
        ...(!countsOnly && showContacts !== '0' && { contacts }),
        ...(!countsOnly && showNotes !== '0' && { notes: [{ details: 'Renewal' }] }),
      }));
      return { contactManager: { buildings: [{ id: 11, tenants: rows }] } };
    },
  });
  const load = () => startRun('first', loadTenants);
  await load();
  // For a building without tenants, no parts are requested.
  expect(asked).toBe(4);
  expect(await readRoster('11')).toEqual([
    { id: '7', name: 'Tenant 7' },
    { id: '8', name: 'Tenant 8' },
  ]);
  expect(JSON.parse(await getKV(tenantKey('tenantContacts', '7', '11')))).toEqual(contacts);
  const all = await rosterKeys('11');
  // The roster, and the contacts and notes of each tenant.
  expect((await getKVs(all)).filter(Boolean)).toHaveLength(5);

  tenants = [8];
  await load();
  expect((await getKVs(tenantKeys('7', '11'))).filter(Boolean)).toEqual([]);
  expect((await getKVs(all)).filter(Boolean)).toHaveLength(3);
});

test('what the server can’t give of a building leaves the rest of it on the device', async () => {
  let name = 'Acme';
  let isOutOfOrder = false;
  await startClient({
    server({ subTT, countsOnly, showNotes }) {
      if (subTT === 'GetBuildingUpdates') return { hashcode: 1, data: [{ buildingId: 11 }] };
      if (subTT !== 'GetTenantCenter') return {};
      if (!countsOnly && showNotes !== '0' && isOutOfOrder) return 500;
      const contacts = [{ nameFirst: name }];
      const notes = [{ details: name }];
      const tenant = { id: 7, name, ...(!countsOnly && { contacts, notes }) };
      return { contactManager: { buildings: [{ id: 11, tenants: [tenant] }] } };
    },
  });
  // A run of this kind makes a single attempt.
  const load = () => startRun('record', loadTenants);
  await load();
  [name, isOutOfOrder] = ['Acme Corp', true];
  await load();
  expect(await readRoster('11')).toEqual([{ id: '7', name: 'Acme Corp' }]);
  const { contacts, notes } = await tenancy('7', '11').read();
  expect([contacts[0]!.nameFirst, notes[0]!.details]).toEqual(['Acme Corp', 'Acme']);
});

test('a photo that was sent from here stays until the server lists the files of its tenant', async () => {
  followUploads();
  let documents: unknown = null;
  await startClient({
    server({ subTT, fsbmt, countsOnly, showDocs }) {
      if (fsbmt) return {};
      if (subTT === 'GetBuildingUpdates') return { hashcode: 1, data: [{ buildingId: 11 }] };
      const isListed = !countsOnly && showDocs !== '0';
      const tenant = { id: 7, ...(isListed && { cois: [], leases: [], documents }) };
      return { contactManager: { buildings: [{ id: 11, tenants: [tenant] }] } };
    },
  });
  const address = await device.files.write(new File(['…'], 'a.jpg'));
  await savePhoto(decodeTenant({ id: 7, partyId: 907 }), '11', { address, comment: 'Stain' }, []);
  const seen = async () =>
    (await tenancy('7', '11').read()).documents.map(({ notes, isWaiting }) => [notes, isWaiting]);
  await vi.waitFor(async () => expect(await seen()).toEqual([['Stain', undefined]]));

  const load = () => startRun('record', loadTenants);
  await load();
  expect(await seen()).toEqual([['Stain', undefined]]);
  documents = [{ notes: 'Stain, as the server has it' }];
  await load();
  expect(await seen()).toEqual([['Stain, as the server has it', undefined]]);
});
