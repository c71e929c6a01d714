import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { decodeSession } from '../../core/session/session-decode.ts';
import type { Status } from '../../timer/clock.ts';
import { decodePMTask } from '../pm-task.ts';
import { offersOf, type Offers } from './offers.ts';

const server = { protocol: 'https', endpoint: 'server.example' } as const;

function offers(status: Status | undefined, task: object = { status: 'Open' }): Offers {
  const clock = { id: '17', module: 'pms', ticks: 60, since: 0 } as const;
  return offersOf({
    record: decodePMTask(task),
    session: decodeSession({ canAssign: true }, server, ''),
    building: decodeBuilding({ hasMobileTimeTracking: status !== undefined }),
    isBuildingAwaited: false,
    timer: {
      clock: status && status !== 'start' ? { ...clock, status } : undefined,
      other: undefined,
    },
  });
}

const all = { start: false, work: true, assign: true, labor: true, hours: true, close: 'ready' };
const timed = { ...all, assign: false, labor: false, hours: false, close: 'awaitsTime' };

test.each<[Status | undefined, object]>([
  [undefined, all],
  ['start', { ...timed, start: true, work: false, assign: true }],
  ['running', timed],
  ['paused', timed],
  ['stopped', timed],
  ['commited', all],
])('What a task offers while its clock is at "%s"', (status, expected) => {
  expect(offers(status)).toEqual(expected);
});

test('a closed task ends no second time, and its clock is not started any more', () => {
  const closed = { status: 'Closed' };
  expect(offers(undefined, closed)).toMatchObject({
    close: undefined,
    hours: false,
    assign: false,
  });
  expect(offers('start', closed).start).toBe(false);
});
