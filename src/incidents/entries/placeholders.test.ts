import { expect, test } from 'vitest';
import type { Entry } from '../incident.ts';
import { AUTOS, PERSONS } from './kinds.ts';
import { withPlaceholders } from './placeholders.ts';

const [FIRST, SECOND] = ['VANTROIDENTPID1', 'VANTROIDENTPID2'];
const ann = { FV_P_NAME: 'Ann', FV_P_DOB: '08/15/1990' };
/** The server formats the entered values differently. */
const annThere = { FV_P_NAME: 'ANN ', FV_P_DOB: '1990-08-15 00:00:00.0' };
const bob = { FV_P_NAME: 'Bob' };
const mapped = (id: string) => ({ externalMapping: id });

test.each<[string, Entry[], Entry[], (string | undefined)[]]>([
  [
    'the name tells who has got which number',
    [
      { ...ann, person_id: FIRST },
      { ...bob, person_id: SECOND },
    ],
    [
      { ...bob, person_id: '8' },
      { ...annThere, person_id: '9' },
    ],
    [SECOND, FIRST],
  ],
  [
    'the server says whose number it is, whatever they are called there',
    [
      { ...ann, person_id: FIRST },
      { ...ann, person_id: SECOND },
    ],
    [
      { ...annThere, person_id: '8', ...mapped(SECOND) },
      { FV_P_NAME: 'ANN', person_id: '9', ...mapped(FIRST) },
    ],
    [SECOND, FIRST],
  ],
  [
    'two of the same name were added here',
    [
      { ...ann, person_id: FIRST },
      { ...ann, person_id: SECOND },
    ],
    [{ ...ann, person_id: '8' }],
    [undefined],
  ],
  [
    'a colleague has added one of the same name',
    [{ ...ann, person_id: FIRST }],
    [
      { ...ann, person_id: '8' },
      { ...annThere, person_id: '9' },
    ],
    [undefined, undefined],
  ],
  [
    'one of the same name was there before',
    [
      { ...ann, person_id: '8' },
      { ...ann, person_id: FIRST },
    ],
    [
      { ...ann, person_id: '8' },
      { ...annThere, person_id: '9' },
    ],
    [undefined, FIRST],
  ],
  [
    'who has their number keeps the placeholder, whatever they are called now',
    [{ ...ann, person_id: '8', ...mapped(FIRST) }],
    [{ ...bob, person_id: '8', ...mapped('0') }],
    [FIRST],
  ],
])('%s', (_, before, fresh, expected) => {
  const placeholders = withPlaceholders(PERSONS, fresh, before)!.map(
    ({ externalMapping }) => externalMapping,
  );
  expect(placeholders).toEqual(expected);
});

test('autos go by make and model', () => {
  const auto = (ipiid: string, model: string) => ({
    ipiid,
    FV_VEHICLE_MAKE: 'Acme',
    FV_VEHICLE_TYPE: model,
  });
  const before = [auto('VANTROIDENTAID1', 'Van'), auto('VANTROIDENTAID2', 'Truck')];
  expect(withPlaceholders(AUTOS, [auto('8', 'Truck')], before)).toEqual([
    { ...auto('8', 'Truck'), ...mapped('VANTROIDENTAID2') },
  ]);
});
