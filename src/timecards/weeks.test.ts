import { expect, test } from 'vitest';
import { formatDate } from '../core/text/dates.ts';
import { currentWeek, makeWeeks, monthRange } from './weeks.ts';

const settings = (startDay: number, numDaysInWeek: number, months = 1) => ({
  startDay,
  numDaysInWeek,
  timeCardsPastMonthRange: months,
  timeCardsFutureMonthRange: months,
});

test.each([
  ['2024-03-15', '02/01/2024', '04/30/2024'],
  ['2028-01-20', '12/01/2027', '02/29/2028'],
  ['2100-01-20', '12/01/2099', '02/28/2100'],
])('On %s time can be reported from %s to %s', (now, ...range) => {
  expect(monthRange(settings(0, 7), new Date(`${now}T12:00`)).map(formatDate)).toEqual(range);
});

test.each([
  ['from Monday to Friday', 1, 5, 14, ['Feb 1-2', 'Feb 5-9', 'Apr 29-30'], 'Mar 11-15'],
  ['from Sunday on', 0, 7, 14, ['Feb 1-3', 'Feb 4-10', 'Apr 28-30'], 'Mar 10-16'],
  // The first day of the months lies before the week's own first day.
  ['from Friday on', 5, 7, 14, ['Feb 1', 'Feb 2-8', 'Apr 26-30'], 'Mar 15-21'],
  ['of Saturday alone', 6, 1, 13, ['Feb 3', 'Feb 10', 'Apr 27'], 'Mar 16'],
] as const)('Weeks %s', (_case, startDay, length, count, labels, current) => {
  const saturday = new Date('2024-03-16T08:00');
  const weeks = makeWeeks(settings(startDay, length), saturday);
  expect(weeks).toHaveLength(count);
  expect([weeks[0], weeks[1], weeks.at(-1)].map((week) => week!.label)).toEqual(labels);
  expect(currentWeek(weeks, saturday).label).toBe(current);
});

test('No day of the months is missing from the weeks, whatever day they start on', () => {
  for (let startDay = 0; startDay < 7; startDay += 1) {
    const weeks = makeWeeks(settings(startDay, 7), new Date('2024-03-15T08:00'));
    const days = weeks.flatMap((week) => week.days).filter((day) => day !== undefined);
    expect(days).toHaveLength(29 + 31 + 30);
  }
});
