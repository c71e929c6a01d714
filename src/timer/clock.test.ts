import { expect, test } from 'vitest';
import { billableSeconds, secondsOf, clockChange, type Clock } from './clock.ts';

const seconds = (text: string) => {
  const [hours = 0, minutes = 0, rest = 0] = text.split(':').map(Number);
  return hours * 3600 + minutes * 60 + rest;
};

test.each([
  [1, 0.25, '0:00', '1:00'],
  [1, 0.25, '0:20', '1:00'],
  [1, 0.25, '1:00', '1:00'],
  [1, 0.25, '1:05', '1:15'],
  [1, 0.25, '1:15', '1:15'],
  [1, 0.25, '1:16', '1:30'],
  [1, 0.5, '1:30:00', '1:30'],
  [1, 0.5, '1:30:01', '2:00'],
  [0, 0.25, '0:00', '0:00'],
  [0, 0.25, '1:05', '1:15'],
  [0.5, 0, '0:20', '0:30'],
  [0.5, 0, '1:05', '1:05'],
  [0.1, 0.1, '0:42', '0:42'],
  [0, 0, '1:06:40', '1:06:40'],
  [-1, -0.5, '1:05', '1:05'],
  [Number.NaN, Number.NaN, '1:05', '1:05'],
])('With a minimum of %d h and steps of %d h, %s of work is billed as %s', (...row) => {
  const [mobileTimeTrackingMinHrs, mobileTimeTrackingIncrHrs, worked, billed] = row;
  const limits = { mobileTimeTrackingMinHrs, mobileTimeTrackingIncrHrs };
  expect(billableSeconds(seconds(worked), limits)).toBe(seconds(billed));
});

test('A running clock counts on, over a night and a change of the hour, and never backwards', () => {
  const since = Date.UTC(2026, 9, 24, 22);
  const clock: Clock = { id: '17', module: 'workorders', status: 'running', ticks: 90, since };
  expect(secondsOf(clock, since + 5 * 3_600_000)).toBe(90 + seconds('5:00'));
  expect(secondsOf(clock, since - 1000)).toBe(90);
  expect(secondsOf({ ...clock, status: 'paused' }, since + 1000)).toBe(90);
});

test.each([
  ['not at all by an hour asleep in a pocket', '1:00', '0:00:10', '0:00'],
  ['not at all by a night with its minutes awake', '14:00', '0:20', '0:00'],
  ['by the whole day that has passed between two ticks', '24:00', '0:00:10', '24:00'],
])('The phone’s time was set %s', (_, passed, awake, set) => {
  expect(clockChange(1000 * seconds(passed), 1000 * seconds(awake))).toBe(1000 * seconds(set));
});
