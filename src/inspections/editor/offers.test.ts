import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import type { Status } from '../../timer/clock.ts';
import { decodeInspection } from '../inspection.ts';
import { offersOf, type Offers } from './offers.ts';

function offers(status: Status | undefined, inspection: object = { status: 'Open' }): Offers {
  const clock = { id: '17', module: 'inspections', ticks: 60, since: 0 } as const;
  return offersOf({
    record: decodeInspection(inspection),
    building: decodeBuilding({ hasMobileTimeTracking: status !== undefined }),
    isBuildingAwaited: false,
    timer: {
      clock: status && status !== 'start' ? { ...clock, status } : undefined,
      other: undefined,
    },
  });
}

const all = { start: false, questions: true, labor: true, close: 'ready' };
const timed = { ...all, labor: false, close: 'awaitsTime' };

test.each<[Status | undefined, object]>([
  [undefined, all],
  ['start', { ...timed, start: true, questions: false }],
  ['running', timed],
  ['paused', timed],
  ['stopped', timed],
  ['commited', all],
])('What an inspection offers while its clock is at "%s"', (status, expected) => {
  expect(offers(status)).toEqual(expected);
});

test('the questions of a completed inspection can be read, and its clock is not started', () => {
  const completed = { status: 'Completed' };
  expect(offers('start', completed)).toMatchObject({ start: false, questions: true });
  expect(offers('stopped', completed).close).toBeUndefined();
});
