import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setMode } from '../../core/modes.ts';
import { makeCall } from '../../core/queue/queue.ts';
import { setKV } from '../../core/store/store.ts';
import { currentPage, goBackOne, registerPages, resetTo, transition } from '../../kit/pages.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { press } from '../../testing/screen.ts';
import { tenantSites } from '../sites.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageTenantCom: () => import('./tenant-com-page.ts'),
  pagePostPhotoToGallery: async () => ({ markup: '<h1>Gallery</h1>' }),
});

const SITES = { data: [{ sitePwId: 7, sitePwName: 'News', photoGalleries: [] }] };

beforeEach(() => resetTo('pageMenu').then(() => {}));

test.each([
  ['that this phone has, without a network', SITES, undefined, 'pagePostPhotoToGallery'],
  ['that have just been made', undefined, SITES, 'pagePostPhotoToGallery'],
  ['that are not there', undefined, { data: [] }, 'Kelmira is not configured'],
  ['of which nothing is known', undefined, undefined, 'requires a network'],
])('A photo can be posted to sites %s, or it is said why not', async (_, stored, sent, outcome) => {
  const { said } = await startClient({ server: () => sent });
  if (stored) await setKV(tenantSites.key, JSON.stringify(stored));
  await transition('pageTenantCom');
  await press('btnPostPhotoToBuilding');
  await vi.waitFor(() => expect([currentPage(), ...said].join()).toContain(outcome));
});

test('The sites are read at each showing, on demand and while messages wait, too', async () => {
  let reads = 0;
  await startClient({
    session: { syncMode: 'ON-DEMAND' },
    server({ subTT }) {
      if (subTT !== 'GetKelmiraData') return undefined;
      reads += 1;
      return SITES;
    },
  });
  setMode('stopSync', true);
  onTestFinished(() => setMode('stopSync', false));
  await makeCall(changeReq({}, { module_name: 'tenantcommunication' }));
  for (const times of [1, 2]) {
    await transition('pageTenantCom');
    await vi.waitFor(() => expect(reads).toBe(times));
    await vi.waitFor(async () => expect(await tenantSites.read()).toHaveLength(1));
    await goBackOne();
  }
});
