import { expect, test, vi } from 'vitest';
import {
  escapeValue,
  getMyWorkOrders,
  getQuickSizes,
  getUnassignedWorkOrders,
  getWorkOrdersByAssignee,
  getWorkOrdersByBuilding,
  getWorkOrdersByIssueType,
  getWorkOrdersByTenant,
} from './builders.ts';

vi.mock('../session/session.ts', () => ({
  getPMO: () => ({ protocol: 'https', endpoint: 'server.example' }),
}));

const BASE = 'https://server.example/zadader/servlet/';

test.each([
  ['a b&c', 'a%20b%26c'],
  ['+49 (30)', '%2B49%20%2830%29'],
  ['@*_-./', '@*_-./'],
  ['é', '%E9'],
  ['€', '%u20AC'],
  [true, 'true'],
  [12, '12'],
])('%s is sent as %s', (value, escaped) => {
  expect(escapeValue(value)).toBe(escaped);
});

test.each([
  [getQuickSizes(), 'qorBT=OB&json=T&subTT=QuickSizes'],
  [getMyWorkOrders(false), 'qorBT=OB&json=T&subTT=WOList'],
  [getMyWorkOrders(true), 'qorBT=OB&json=T&subTT=WOList&ids_only=1'],
  [
    getUnassignedWorkOrders('0', true),
    'qorBT=OB&qt=qtua&QORSrch=searching...&json=T&subTT=WOList&ids_only=1',
  ],
  [getUnassignedWorkOrders('5', false), 'qorBT=OB&qt=qtua&json=T&subTT=WOList&id_site=5'],
  [
    getWorkOrdersByBuilding('5', true, { suite: '0' }),
    'qorBT=OB&qt=qtbb&json=T&subTT=WOList&id_site=5&ids_only=1&srchFloor=&srchSuite=&qormlt=',
  ],
  [
    getWorkOrdersByBuilding('5', false, { floor: 'B+1', inOfficeLocation: 'Café' }),
    'qorBT=OB&qt=qtbb&json=T&subTT=WOList&id_site=5&srchFloor=B%2B1&srchSuite=&qormlt=Caf%E9',
  ],
  [
    getWorkOrdersByTenant('8', '5', true),
    'qorBT=OB&qt=qtbb&json=T&subTT=WOList&srchCompany=8&ids_only=1&id_site=5',
  ],
  [
    getWorkOrdersByIssueType('Heat & Air', '0', false),
    'qorBT=OB&qt=qtbi&json=T&subTT=WOList&srchIssueType=Heat%20%26%20Air',
  ],
  [
    getWorkOrdersByAssignee('Ann Lee', '0', true),
    'qorBT=OB&qt=qtba&json=T&subTT=WOList&srchAssignee=Ann%20Lee&ids_only=1',
  ],
])('reads by an address that stays the same', (props, query) => {
  expect(props).toEqual({ method: 'GET', url: `${BASE}OBMB?${query}` });
});
