import { beforeEach, expect, test, vi } from 'vitest';
import {
  escapeValue,
  getMyWorkOrders,
  getPropsReq,
  getPropsReqPM,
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

beforeEach(() => {
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});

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

const OPTIONS = { module_name: 'workorders' } as const;

test('a write carries its parameters in their order, and an identity', () => {
  const props = getPropsReq({ fsbmt: 'submitComment', comment: 'a+b', sr: 7, tz: 1000 }, OPTIONS);
  expect(props).toEqual({
    method: 'POST',
    url: `${BASE}OBMB?fsbmt=submitComment&comment=a%2Bb&sr=7&tz=1000&qorBT=OB&json=T&utoken=50000000`,
    module_name: 'workorders',
    tzOriginal: 1000,
  });
});

test.each([
  ['keeps a business type of its own', { qorBT: 'I' }, false, 'qorBT=I&'],
  ['joins a list', { n: [1, 2] }, false, 'n=1,2&'],
  ['repeats the name of a list', { n: [1, 2] }, true, 'n=1&n=2&'],
  ['sends an empty list as an empty value', { n: [] }, false, 'n=&'],
  ['leaves out an empty list whose name would be repeated', { n: [], m: 1 }, true, '?m=1&'],
])('a write %s', (_, parameters, useDoubleNames, part) => {
  expect(getPropsReq(parameters, OPTIONS, useDoubleNames).url).toContain(part);
  expect(getPropsReqPM(parameters, OPTIONS, useDoubleNames).url).toMatch(`${BASE}OBMBPM?`);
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
