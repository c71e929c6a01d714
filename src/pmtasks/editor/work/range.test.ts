import { expect, test } from 'vitest';
import { isOutOfRange } from './range.ts';

test.each<[string, { minValue?: number; maxValue?: number }, Record<string, boolean>]>([
  [
    'between two bounds',
    { minValue: 10, maxValue: 100 },
    {
      '': false,
      ' 50 ': false,
      '10': false,
      '99.5': false,
      '5': true,
      '150': true,
      '12abc': true,
      '0x10': true,
      full: true,
    },
  ],
  ['below one alone', { maxValue: 100 }, { '-5': false, '101': true }],
  ['without an upper bound', { minValue: 10 }, { '5': false, 'as last time': false }],
])('A reading %s', (_, bounds, expected) => {
  for (const [entered, isOut] of Object.entries(expected)) {
    expect([entered, isOutOfRange(bounds, entered)]).toEqual([entered, isOut]);
  }
});
