import { render } from 'lit-html';
import { expect, test } from 'vitest';
import { decodeSession } from '../../core/session/session-decode.ts';
import { enter } from '../../testing/screen.ts';
import { costsSection } from './costs-section.ts';
import { parsedCosts } from './costs.ts';
import type { Entered } from './entered.ts';

const SESSION = decodeSession({}, { protocol: 'https', endpoint: 'example.com' }, '');
const LISTS = { propertyId: [], accountNum: [], jobNumber: [], costCode: [] };
const SHOWN = {
  cost: '0',
  costType: '3',
  targetCompletion: '12/26/2026',
  jobStatus: '1',
  codings: [],
};

test.each([
  ['007', '7'],
  ['42 dollars', '42'],
  ['1,200', 'NaN'],
  ['', 'NaN'],
])('A cost of %s is taken for %s', (cost, number) => {
  expect(parsedCosts({ ...SHOWN, cost }).cost).toBe(number);
});

test('Who enters a cost fixes neither the day nor the states that are proposed beside it', () => {
  const entered: Partial<Entered>[] = [];
  const section = costsSection(SHOWN, { jobStatus: '2' }, LISTS, SESSION, (fields) =>
    entered.push(fields),
  );
  render(section, document.body.appendChild(document.createElement('div')));
  enter('txtNewWOCost', '75');
  expect(entered).toEqual([{ costs: { jobStatus: '2', cost: '75' } }]);
});
