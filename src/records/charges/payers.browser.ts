import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { tenantsKey } from '../../buildings/tenants.ts';
import { setKV } from '../../core/store/store.ts';
import { startClient } from '../../testing/client.ts';
import { payersOf } from './payers.ts';

const SHARING = { buildingId: 40, isSplitBillingEnabled: 'true' };
const GUEST = { id: 9, name: 'Reyes', bldgName: 'Harbor Square' };

test.each<[string, object, object[] | undefined, string[]]>([
  ['one of the tenants', SHARING, [{ id: 5, name: 'Larkin' }], ['Select', 'Larkin']],
  ['nobody where nobody rents', SHARING, [], []],
  ['somebody while the device lacks the tenants', SHARING, undefined, ['Select']],
  [
    'whoever has rooms from next door',
    { ...SHARING, multiUnitTenants: [GUEST] },
    [],
    ['Select', 'Reyes - Harbor Square'],
  ],
  ['nobody where costs aren’t shared out', { buildingId: 40 }, [{ id: 5, name: 'Larkin' }], []],
])('The user has to name %s', async (_, building, tenants, payers) => {
  await startClient({ session: { isMobileSplitBillingEnabled: 'true' } });
  if (tenants) await setKV(tenantsKey('40'), JSON.stringify(tenants));
  const found = await payersOf(decodeBuilding(building));
  expect(found.map(({ name }) => name)).toEqual(payers);
});
