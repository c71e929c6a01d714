import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import type { Tenant } from '../../buildings/tenants.ts';
import { decodeSession } from '../../core/session/session-decode.ts';
import { UNTOUCHED, type Entered } from './entered.ts';
import { buildingIdOf, faultIn, formOf, type Known } from './form.ts';

const SERVER = { protocol: 'https', endpoint: 'example.com' } as const;
const SUITE = { categoryId: '', inOfficeLocations: [] };
const rooms = (...names: string[]) => names.map((name) => ({ id: name, name }));

const ACME: Tenant = {
  id: '5',
  name: 'Acme',
  suites: [{ ...SUITE, id: '51', name: '5,510', category: 'Own', inOfficeLocations: rooms('Lab') }],
  contacts: [
    { id: '55', name: 'Ann', floor: '5', hasAccessToAllAffiliates: false },
    { id: '56', name: 'Bob', floor: '', hasAccessToAllAffiliates: true },
  ],
  affiliates: [{ companyId: '6', buildingId: '1' }],
  isAllEmployeesSubmitter: false,
};
const BOLT: Tenant = {
  ...ACME,
  id: '6',
  name: 'Bolt',
  suites: [
    { ...SUITE, id: '61', name: '6,610', category: 'Own' },
    { ...SUITE, id: '62', name: 'Atrium', category: '-- Tenant Common Areas --' },
  ],
  affiliates: [],
};
const GUEST: Tenant = { ...ACME, id: '7', name: 'Guest - Annex', suites: [], affiliates: [] };

const BUILDING = {
  buildingId: 1,
  buildingName: 'Tower',
  showSuites: true,
  showSelfReportedWO: true,
  issueTypes: [{ id: 7, name: 'Leak', category: 'Plumbing', categoryId: 2 }],
  assignees: [
    { id: 0, name: '-- Unassigned --' },
    { id: 70, name: 'Me' },
    { id: 71, name: 'Other' },
  ],
  defaultSuites: [
    { id: 11, name: 'Roof', category: '-- Building Areas --' },
    { id: 12, name: '2,200', category: '-- Occupied Suites --', inOfficeLocations: rooms('Hall') },
    { id: 13, name: 'Nowhere' },
  ],
};
const FILLED = { building: '1', issueType: '7', suite: '11', details: 'Wet' };

interface World {
  readonly building?: object;
  readonly session?: object;
  readonly seed?: object;
  readonly tenants?: readonly Tenant[] | undefined;
}

function fill(entered: Partial<Entered>, world: World = {}) {
  const { building, session, seed, tenants } = { seed: {}, tenants: [ACME, BOLT, GUEST], ...world };
  const known: Known = {
    session: decodeSession({ partyId: 70, name: 'Me', pmoId: 9, ...session }, SERVER, ''),
    buildings: [],
    building: entered.building === null ? undefined : decodeBuilding({ ...BUILDING, ...building }),
    tenants,
    template: undefined,
    isTemplateAwaited: false,
  };
  return formOf({ ...UNTOUCHED, ...FILLED, ...entered, seed }, known);
}

test.each([
  ['2', ['1', '2'], '2'],
  ['3', ['1', '2'], undefined],
  ['3', ['1'], '1'],
])('building %s, once chosen, is with buildings %j now %s', (building, ids, expected) => {
  const buildings = ids.map((buildingId) => ({ buildingId, buildingName: '' }));
  expect(buildingIdOf({ ...UNTOUCHED, building }, buildings)).toBe(expected);
});

const FLOORS = { showSuites: false };
const NEW_TENANT = { seed: { tenantId: '9' } };
const TENANTS_ONLY = { showSelfReportedWO: false };

test.each<[Partial<Entered>, string | undefined, World?]>([
  [{}, undefined],
  [{ details: ' ' }, undefined],
  [{ building: null, details: '' }, 'Please select a building'],
  [{ issueType: null, suite: null }, 'Please select an issue type'],
  [
    {},
    'This building has no types of issues. Your office can add them.',
    { building: { issueTypes: [] } },
  ],
  [{ suite: null }, 'Please select a suite'],
  [{ suite: null }, undefined, { building: FLOORS }],
  [{ details: '' }, 'Please enter the work order details'],
  [{}, 'Please select a tenant', { building: TENANTS_ONLY }],
  [
    { issueType: null },
    'This building takes work orders from its tenants only. Your office can create one for you.',
    { building: TENANTS_ONLY, session: { vendorEmployee: true } },
  ],
  [
    { issueType: null },
    'This building takes work orders from its tenants only. This building has no tenants. Your office can add them.',
    { building: TENANTS_ONLY, tenants: [] },
  ],
  [
    { issueType: null },
    'This building takes work orders from its tenants only. The tenants of this building are not on this device yet. They come with the next refresh that reaches the server.',
    { building: TENANTS_ONLY, tenants: undefined },
  ],
  // A tenant who has left since isn't replaced by the organization itself.
  [{ tenant: '8', contact: '88' }, 'Please select a tenant'],
  [{ tenant: '9' }, undefined],
  [{ tenant: '5' }, 'Please select a contact'],
  [
    { tenant: '5' },
    'This tenant has no contacts. Your office can add them.',
    { tenants: [{ ...ACME, contacts: [] }] },
  ],
  [{ tenant: '5', contact: '55' }, 'This tenant is not on this device yet.', NEW_TENANT],
  [{ tenant: '5', contact: '55' }, undefined],
  [
    { tenant: '7', contact: '55' },
    'SUITE field is required. Please contact your administrator if suites are missing.',
    { building: { defaultSuites: [] } },
  ],
])('with %j the user hears: %s', (entered, text, world) => {
  expect(faultIn(fill(entered, world))?.text).toBe(text);
});

test.each<[Partial<Entered>, readonly string[]]>([
  [{}, ['Tower', 'Atrium', 'Roof', '2,200']],
  [{ tenant: '5', contact: '55' }, ['5,510', 'Roof']],
  // A contact who may report for affiliates finds their suites, too.
  [{ tenant: '5', contact: '56' }, ['5,510', 'Roof', '6,610', 'Atrium']],
  [{ tenant: '7', contact: '56' }, ['Roof']],
])('with %j these suites are offered: %s', (entered, names) => {
  expect(fill(entered).suites.map(({ name }) => name)).toEqual(names);
});

test('A strict building takes none but its own locations: of the suite, or of all', () => {
  const strict = { building: { isStrictLocation: 'true' } };
  const location = (entered: Partial<Entered>, world = {}) => fill(entered, world).location;
  expect(location({ location: 'By the door' })).toBe('By the door');
  expect(location({ location: 'By the door' }, strict)).toBe('');
  expect(location({ location: 'Lab' }, strict)).toBe('Lab');
  expect(location({ location: 'Lab', suite: '12' }, strict)).toBe('');
});

const DOOR = {
  floor: '12',
  suite: { id: '9', name: '12,1200', inOfficeLocations: rooms('Lab') },
  location: 'Lab',
};

test.each<[string, object, object, readonly [floor: string, location: string]]>([
  ['a floor', {}, { floor: '12' }, ['12', '']],
  ['a suite', {}, { ...DOOR, location: undefined }, ['12', 'Suite 1200']],
  ['a place', {}, DOOR, ['12', 'Suite 1200, Lab']],
  ['a question about a suite', {}, { suite: DOOR.suite, location: 'N/A' }, ['12', 'Suite 1200']],
  [
    'a place with long names',
    {},
    { ...DOOR, floor: 'Mezzanine', location: 'Kitchen of the east wing' },
    ['', 'Mezzanine, Suite 1200, Kitchen'],
  ],
  ['a place in a strict building', { isStrictLocation: true }, DOOR, ['12', 'Lab']],
])('where floors are typed, an order for %s says where it is', (_, rules, seed, expected) => {
  const { floor, location } = fill({}, { building: { ...FLOORS, ...rules }, seed });
  expect([floor, location]).toEqual(expected);
});

test.each([
  ['the proposed state', { defaultJobStatus: 2 }, '2'],
  ['the first, where none is proposed', { defaultJobStatus: 0 }, '1'],
  ['the first, where the proposed one is gone', { defaultJobStatus: 9 }, '1'],
  ['none, where the organization has none', { defaultJobStatus: 2, jobStatus: [] }, ''],
])('a job begins in %s', (_, rules, expected) => {
  const jobStatus = [
    { id: 1, name: 'Planned' },
    { id: 2, name: 'Approved' },
  ];
  const session = { jobCosting: true, jobStatus, ...rules };
  const { jobCost } = fill({}, { building: { jobCosting: true }, session });
  expect(jobCost!.jobStatus).toBe(expected);
});

const MINE = { id: '70', name: 'Me' };
const NOBODY = { id: '0', name: '-- Unassigned --' };
const canAssign = { session: { canAssign: true } };

test.each<[string, Partial<Entered>, World, object]>([
  ['who may not assign', { assignee: '71' }, {}, MINE],
  ['where the office assigns', {}, { building: { noMobileAutoAssign: true } }, NOBODY],
  ['who may', {}, canAssign, NOBODY],
  ['who has chosen', { assignee: '71' }, canAssign, { id: '71', name: 'Other' }],
  ['for a question', {}, { ...canAssign, seed: { isForMe: true } }, MINE],
  ['a vendor', { assignee: '71' }, { session: { canAssign: true, vendorEmployee: true } }, NOBODY],
])('%s: who gets it', (_, entered, world, assignee) => {
  expect(fill(entered, world).assignee).toMatchObject(assignee);
});
