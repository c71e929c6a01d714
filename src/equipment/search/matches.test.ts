import { expect, test } from 'vitest';
import { decodeRow } from '../equipment.ts';
import { findMatches } from './matches.ts';

const ALL = { categoryId: '7', status: 'Operational', text: '', assetTag: '', isCritical: false };
const row = (fields: object) => decodeRow({ categoryId: 7, status: 'Operational', ...fields });
const ROWS = [
  row({ name: 'Boiler B-1', make: 'Hearthline', assetTag: 'A12', critical: 'true' }),
  row({ name: 'Pump', model: 'boilermate', assetTag: 'B12', critical: true }),
  row({ name: 'Old Boiler', status: 'Retired' }),
  row({ name: 'Boiler of others', categoryId: 8 }),
  row({ name: 'Big boiler' }),
];

test.each([
  ['all of a category and status', {}, ['Boiler B-1', 'Pump', 'Big boiler']],
  [
    'all where there is no status to choose',
    { status: '0' },
    ['Boiler B-1', 'Pump', 'Old Boiler', 'Big boiler'],
  ],
  ['what a name or model begins with', { text: ' BOIL ' }, ['Boiler B-1', 'Pump']],
  ['an asset tag', { assetTag: 'a1' }, ['Boiler B-1']],
  ['what is critical, whatever way that is told', { isCritical: true }, ['Boiler B-1', 'Pump']],
])('Finds %s', (_, criteria, names) => {
  expect(findMatches(ROWS, { ...ALL, ...criteria }).map(({ name }) => name)).toEqual(names);
});
