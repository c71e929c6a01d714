import { expect, test } from 'vitest';
import { decodeTimeCard } from './time-card.ts';
import { judge, OPEN } from './verdicts.ts';
import { makeWeeks } from './weeks.ts';

const settings = {
  startDay: 1,
  numDaysInWeek: 5,
  timeCardsPastMonthRange: 1,
  timeCardsFutureMonthRange: 1,
};
const weeks = makeWeeks(settings, new Date('2024-03-15T08:00'));
const week = weeks.find(({ label }) => label === 'Mar 4-8')!;

type Day = readonly [date: string, status: string, isSubmitted?: unknown];

test.each<[string, readonly Day[], boolean, string]>([
  ['nothing submitted', [['2024-03-04', '', false]], false, ''],
  ['submitted on this phone', [['2024-03-04', '', 1]], true, ''],
  ['approved', [['2024-03-04', 'Approved', 'true']], true, 'Approved'],
  ['sent back', [['2024-03-04', 'rejected', true]], false, 'rejected'],
  [
    'sent back after it was approved',
    [
      ['2024-03-04', 'approved', true],
      ['2024-03-05', 'REJECTED', true],
    ],
    false,
    'REJECTED',
  ],
  [
    'approved after it was sent back',
    [
      ['2024-03-05', 'rejected', true],
      ['2024-03-04', 'approved', true],
    ],
    true,
    'approved',
  ],
  ['a word that nobody knows', [['2024-03-04', 'in review', true]], false, ''],
  ['a day off that no week shows', [['2024-03-09', 'approved', true]], false, ''],
])('A week with %s', (_case, days, isLocked, status) => {
  const listTimeCards = days.map(([date, word, is_submitted = false]) => ({
    date,
    list: [{ id: 1 }, { id: 2, status: word, is_submitted, reason: 'So it is' }],
  }));
  const verdicts = judge(decodeTimeCard({ listTimeCards })!, weeks);
  expect(verdicts.get(week) ?? OPEN).toMatchObject({
    isLocked,
    status,
    isRejected: days.some(([, word]) => word.toLowerCase() === 'rejected'),
  });
});
