import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { decodeSession } from '../../core/session/session-decode.ts';
import {
  codingLists,
  codingShown,
  faultInCoding,
  faultInCosts,
  newCoding,
  type Costs,
} from './job-cost.ts';

const COSTS = { cost: '42', costType: '3', targetCompletion: '02/28/2020', jobStatus: '1' };
const PARTS = [...Object.keys(COSTS), 'amount', 'propertyId', 'accountNum'];
const IDS = Object.fromEntries(PARTS.map((part) => [part, part])) as Record<
  keyof Costs | 'amount' | 'propertyId' | 'accountNum',
  string
>;
const FORMAT = 'Please enter date in the correct format: MM/DD/YYYY';

test.each([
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
])('costs with %j: %s', (changed, fault) => {
  expect(faultInCosts(IDS, { ...COSTS, ...changed })?.text).toBe(fault);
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
])('a coding with %j: %s', (changed, alone, asSecond) => {
  expect(faultInCoding(IDS, { ...CODING, ...changed })?.text).toBe(alone);
  expect(faultInCoding(IDS, { ...CODING, ...changed }, 2)?.text).toBe(asSecond);
});

test('codes of the building and of the issue type leave no choice; else the first rows are shown', () => {
  const session = decodeSession(
    {
      jobcostPropertyIds: [{ id: 'P1', name: 'Portfolio' }],
      jobcostAccountNums: [{ id: 6010 }, { id: 6020 }],
      jobcostJobNums: [{ id: '' }, { id: 'J77' }],
    },
    { protocol: 'https', endpoint: 'example.com' },
    '',
  );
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
});
