import { expect, test } from 'vitest';
import { decodeBuilding } from '../../../buildings/building.ts';
import { ALL, issueTypesOf, requestFor, tenantsIn, type Filter } from './filters.ts';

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
  const names = (building: string) => tenantsIn(building, TENANTS, TOWERS).map(({ name }) => name);
  expect(names('0')).toEqual(['acme', 'Zenith, North', 'Zenith, South']);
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

const filter = (name: Filter['name'], chosen: string): Filter => ({
  name,
  id: '',
  label: '',
  rows: [
    { id: '0', name: '-- All --' },
    { id: '7', name: chosen },
  ],
});
const PLACES = [filter('floor', '3'), filter('suite', '301'), filter('location', 'Hall')];

test.each([
  [{}, [filter('tenant', 'Acme')], { qt: 'qtbb', id_site: '0', srchFloor: '' }],
  [{ tenant: '7' }, [filter('tenant', 'Acme')], { qt: 'qtbb', srchCompany: '7' }],
  [
    { issueType: '7', building: '2' },
    [filter('issueType', '-- Plumbing --')],
    { qt: 'qtbi', srchIssueType: '-- Plumbing --', id_site: '2' },
  ],
  [{ assignee: '7' }, [filter('assignee', 'Ann')], { qt: 'qtba', srchAssignee: '7' }],
  [
    { building: '2', floor: '7', suite: '7', location: '7' },
    PLACES,
    { qt: 'qtbb', id_site: '2', srchFloor: '3', srchSuite: '7', qormlt: 'Hall' },
  ],
])('%j asks for', (chosen, filters, parameters) => {
  const { searchParams } = new URL(requestFor({ ...ALL, ...chosen }, filters).url);
  expect(Object.fromEntries(searchParams)).toMatchObject({ ...parameters, ids_only: '1' });
});
