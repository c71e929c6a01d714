import { expect, test } from 'vitest';
import { decodeTenant } from '../tenant.ts';
import { arrange, type Sort } from './arrange.ts';

const TENANTS = [
  { name: 'acme inc', satRating: '0.7', workOrders: '' },
  { name: 'Zeta Ltd', satRating: '', criticalCois: 1, criticalWorkOrders: '2', workOrders: 9 },
  { name: 'ACME Corp', satRating: -0.2, criticalLeases: 2, workOrders: '10' },
  { name: 'The Acme Group', satRating: 0, criticalLeases: 2 },
].map(decodeTenant);

test.each<[Sort, string, string[]]>([
  ['Sort by Tenant', '', ['ACME Corp', 'The Acme Group', 'Zeta Ltd', 'acme inc']],
  ['Sort by Satisfaction Level', '', ['acme inc', 'Zeta Ltd', 'The Acme Group', 'ACME Corp']],
  ['Sort by Critical', '', ['Zeta Ltd', 'ACME Corp', 'The Acme Group', 'acme inc']],
  ['Sort by Work Orders', '', ['ACME Corp', 'Zeta Ltd', 'acme inc', 'The Acme Group']],
  ['Sort by Tenant', 'acme', ['ACME Corp', 'acme inc']],
  ['Sort by Tenant', ' acme', []],
  ['Sort by Work Orders', '  ', ['ACME Corp', 'Zeta Ltd', 'acme inc', 'The Acme Group']],
])('%s with "%s" typed', (sorting, lookup, names) => {
  expect(arrange(TENANTS, { sorting, lookup }).map(({ name }) => name)).toEqual(names);
});
