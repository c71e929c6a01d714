import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { decodeSession } from '../../core/session/session-decode.ts';
import {
  codingLists,
  codingShown,
  decodeJobCost,
  withChangedCosts,
  costsShown,
  faultInCoding,
  faultInCosts,
  newCoding,
  type Costs,
} from './job-cost.ts';

const SERVER = { protocol: 'https', endpoint: 'example.com' } as const;
const LISTS = {
  costTypes: [{ id: 3, name: 'Labor' }],
  jobStatus: [{ id: 1, name: 'Planned' }],
  jobcostPropertyIds: [{ id: 'P1', name: 'Portfolio' }],
  jobcostAccountNums: [{ id: 6010 }, { id: 6020 }],
  jobcostJobNums: [{ id: '' }, { id: 'J77' }],
};
const sessionWith = (lists: object) => decodeSession(lists, SERVER, '');

const COSTS = { cost: '42', costType: '3', targetCompletion: '02/28/2020', jobStatus: '1' };
const PARTS = [...Object.keys(COSTS), 'amount', 'propertyId', 'accountNum'];
const IDS = Object.fromEntries(PARTS.map((part) => [part, part])) as Record<
  keyof Costs | 'amount' | 'propertyId' | 'accountNum',
  string
>;
const FORMAT = 'Please enter date in the correct format: MM/DD/YYYY';

test.each<[Partial<Costs>, string | undefined, object?]>([
  [{}, undefined],
  [{ cost: '-3' }, undefined],
  [{ cost: '123456789012345' }, undefined],
  [{ cost: '' }, 'Cost is required'],
  [{ cost: ' 0 ' }, 'Cost is required'],
  [{ cost: '12.5' }, 'Cost must be a valid number'],
  [{ cost: '1e3' }, 'Cost must be a valid number'],
  [{ cost: 'forty' }, 'Cost must be a valid number'],
  [{ cost: '1234567890123456' }, 'Cost must be a valid number'],
  [{ costType: '' }, 'Cost Type is required'],
  [{ targetCompletion: '2/3/2020' }, FORMAT],
  [{ targetCompletion: '02/30/2020' }, FORMAT],
  [{ jobStatus: '0' }, 'Job Status is required'],
  // Nobody can choose where there is nothing to choose from.
  [{ costType: '' }, undefined, { costTypes: [] }],
  [{ jobStatus: '0' }, undefined, { jobStatus: [{ id: 0, name: '-- Select --' }] }],
])('costs with %j: %s', (changed, fault, lists = {}) => {
  const session = sessionWith({ ...LISTS, ...lists });
  expect(faultInCosts(IDS, { ...COSTS, ...changed }, session)?.text).toBe(fault);
});

test.each([
  ['what its lists have', { costType: '3', jobStatus: '1' }, LISTS, ['3', '1']],
  ['what they no longer have', { costType: '9', jobStatus: '0' }, LISTS, ['3', '1']],
  ['what was listed once', { costType: '3', jobStatus: '1' }, {}, ['', '']],
])('with %s chosen, costs are what the form shows', (_, chosen, lists, expected) => {
  const { costType, jobStatus } = costsShown({ ...COSTS, ...chosen }, sessionWith(lists));
  expect([costType, jobStatus]).toEqual(expected);
});

const TWO = { costTypes: [{ id: 3 }, { id: 4 }], jobStatus: [{ id: 1 }, { id: 2 }] };
const NO_CHOICE = { costTypes: [{ id: 0, name: '-- Select --' }], jobStatus: [] };

test.each([
  ['what is no longer listed', {}, TWO, ['9', '8']],
  ['what has no field', { costType: '3' }, NO_CHOICE, ['9', '8']],
  ['all but what was chosen', { costType: '4' }, TWO, ['4', '8']],
])('another cost leaves %s as it was booked', (_, changed, lists, expected) => {
  const booked = { ...COSTS, costType: '9', jobStatus: '8' };
  const session = sessionWith(lists);
  const costs = withChangedCosts(booked, { cost: '50', ...changed }, session);
  expect(costs).toEqual({ ...booked, cost: '50', costType: expected[0], jobStatus: expected[1] });
  expect(faultInCosts(IDS, costs, session)).toBeUndefined();
});

const CODING = { ...newCoding(), amount: '150', propertyId: 'P1', accountNum: '6010' };

test.each([
  [{}, undefined, undefined],
  [{ amount: '-5' }, undefined, undefined],
  [{ amount: '12345678' }, undefined, undefined],
  [{ amount: '0.0' }, 'Amount is required', 'Amount in Job Cost 2 is required'],
  [{ amount: ' ' }, 'Amount is required', 'Amount in Job Cost 2 is required'],
  [
    { amount: '150.5' },
    'Amount must be a valid number',
    'Amount in Job Cost 2 must be a valid number',
  ],
  [
    { amount: '123456789' },
    'Amount must be a valid number',
    'Amount in Job Cost 2 must be a valid number',
  ],
  [{ propertyId: '' }, 'Property Id is required', 'Property Id in Job Cost 2 is required'],
  [{ accountNum: '0' }, 'Account Number is required', 'Account Number in Job Cost 2 is required'],
  [{ propertyId: '', accountNum: '' }, undefined, undefined, {}],
])('a coding with %j: %s', (changed, alone, asSecond, offered = LISTS) => {
  const coding = { ...CODING, ...changed };
  const lists = codingLists(sessionWith(offered), undefined, '');
  expect(faultInCoding(IDS, coding, lists)?.text).toBe(alone);
  expect(faultInCoding(IDS, coding, lists, 2)?.text).toBe(asSecond);
});

test('codes of the building and of the issue type leave no choice; else the first rows are shown', () => {
  const session = sessionWith(LISTS);
  const shownIn = (building: object, chosen = {}) => {
    const lists = codingLists(session, decodeBuilding(building), '5');
    const { propertyId, accountNum, jobNumber, costCode } = codingShown(
      { ...newCoding(), ...chosen },
      lists,
    );
    return [propertyId, accountNum, jobNumber, costCode];
  };
  expect(shownIn({})).toEqual(['P1', '6010', '', '']);
  expect(shownIn({}, { accountNum: '6020', jobNumber: 'J77' })).toEqual(['P1', '6020', 'J77', '']);
  const coded = { propertyId: 'P1202', issueTypes: [{ id: 5, accountCode: '7100' }] };
  expect(shownIn(coded, { accountNum: '6020' })).toEqual(['P1202', '7100', '', '']);
  // 0 is no code.
  const uncoded = { propertyId: '0', issueTypes: [{ id: 5, accountCode: '0' }] };
  expect(shownIn(uncoded)).toEqual(['P1', '6010', '', '']);
});

test.each<[unknown, string | undefined]>([
  [{ cost: 3 }, '3'],
  ['{"cost":3}', '3'],
  [{}, undefined],
  ['', undefined],
  [undefined, undefined],
])('of a job whose costs come as %j, %s is booked', (sent, cost) => {
  expect(decodeJobCost(sent)?.cost).toBe(cost);
});
