import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { issueTypesOf, tenantsIn } from './filters.ts';
import { requestFor } from './lists.ts';

const TOWERS = [
  { buildingId: '1', buildingName: 'North' },
  { buildingId: '2', buildingName: 'South' },
];
const TENANTS = {
  1: [
    { id: '11', name: 'Zenith' },
    { id: '12', name: 'acme' },
  ],
  2: [
    { id: '21', name: 'Zenith' },
    { id: '12', name: 'acme' },
  ],
};

test('Tenants of all buildings are merged by id; those that share a name are told apart', () => {
  const names = (building?: string) =>
    tenantsIn(building ? { id: building, name: '' } : undefined, TENANTS, TOWERS).map(
      ({ name }) => name,
    );
  expect(names()).toEqual(['acme', 'Zenith, North', 'Zenith, South']);
  expect(names('2')).toEqual(['acme', 'Zenith']);
});

test('Issue types stand once below their category, which can be chosen as a whole', () => {
  const types = (...issueTypes: object[]) => decodeBuilding({ issueTypes });
  const leak = { id: 5, name: 'Leak', category: 'Plumbing' };
  const lamp = { id: 6, name: 'Lamp', category: 'Electrical' };
  expect(issueTypesOf([types(leak), types(leak, lamp)]).map(({ name }) => name)).toEqual([
    '-- Electrical --',
    'Lamp',
    '-- Plumbing --',
    'Leak',
  ]);
});

const row = (name: string) => ({ id: '7', name });
const building = { id: '2', name: 'South' };

test.each([
  [{}, { qt: 'qtbb', id_site: '0', srchFloor: '' }],
  [{ tenant: row('Acme') }, { qt: 'qtbb', srchCompany: '7' }],
  [
    { building, issueType: row('-- Plumbing --') },
    { qt: 'qtbi', srchIssueType: '-- Plumbing --', id_site: '2' },
  ],
  [{ assignee: row('Ann') }, { qt: 'qtba', srchAssignee: '7' }],
  [
    { building, floor: row('3'), suite: row('301'), location: row('Hall') },
    { qt: 'qtbb', id_site: '2', srchFloor: '3', srchSuite: '7', qormlt: 'Hall' },
  ],
])('%j asks for', (chosen, parameters) => {
  const { searchParams } = new URL(requestFor(chosen).url);
  expect(Object.fromEntries(searchParams)).toMatchObject({ ...parameters, ids_only: '1' });
});
