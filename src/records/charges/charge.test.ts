import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { AS_PROPOSED, chargeOf, chargesOf, chooseRate } from './charge.ts';

const building = decodeBuilding({
  laborRates: [
    { id: 31, name: 'Engineer', cost: 68, defaultMarkup: 41 },
    { id: 34, name: 'Porter', cost: 39.5, defaultMarkup: 0 },
  ],
  defaultLaborRate: 31,
  laborMarkups: [
    { id: 42, name: 'overtime' },
    { id: 41, name: 'Administration' },
    { id: 43, name: 'Night' },
  ],
});
const namesOf = ({ rate, markup }: ReturnType<typeof chargeOf>) => [rate?.name, markup?.name];

test('The building proposes rate and markup; a chosen rate brings its own markup or leaves it', () => {
  expect(chargesOf(building).markups.map(({ name }) => name)).toEqual([
    '-- Select Markup --',
    'Administration',
    'Night',
    'overtime',
  ]);
  const proposed = chargeOf(AS_PROPOSED, building);
  expect(proposed.isBillable).toBe(true);
  expect(namesOf(proposed)).toEqual(['Engineer', 'Administration']);

  const [, engineer, porter] = building.laborRates;
  const overtime = { ...AS_PROPOSED, rate: '34', markup: '42' };
  const choose = (rate: typeof engineer, chosen = overtime) =>
    namesOf(chargeOf({ ...chosen, ...chooseRate(rate!, chargeOf(chosen, building)) }, building));
  expect(choose(porter)).toEqual(['Porter', 'overtime']);
  expect(choose(engineer)).toEqual(['Engineer', 'Administration']);
});

test('a rate and a markup on a tenant’s own terms are proposed in the place of those they replace', () => {
  const onTerms = decodeBuilding({
    laborRates: [{ id: 901, defaultId: 31, name: 'Engineer, Larkin', defaultMarkup: 41 }],
    defaultLaborRate: 31,
    laborMarkups: [{ id: 902, defaultId: 41, name: 'Administration, Larkin' }],
  });
  expect(namesOf(chargeOf(AS_PROPOSED, onTerms))).toEqual([
    'Engineer, Larkin',
    'Administration, Larkin',
  ]);
});

test.each([
  ['what the building no longer has', { ...AS_PROPOSED, rate: '9', markup: '9' }, building],
  [
    'nothing, where the building proposes nothing',
    AS_PROPOSED,
    { ...building, defaultLaborRate: '' },
  ],
])('Who has chosen %s gets the rows for no choice', (_, chosen, at) => {
  expect(namesOf(chargeOf(chosen, at))).toEqual(['-- Select Labor Rate --', '-- Select Markup --']);
});
