import { expect, test } from 'vitest';
import { decodeBuilding } from '../buildings/building.ts';
import type { Clock, Status } from './clock.ts';
import { awaitsTime, clockStatus } from './tracked.ts';

const timed = decodeBuilding({ hasMobileTimeTracking: true });
const untimed = decodeBuilding({});

test.each<
  [string, typeof timed | undefined, Clock['status'] | undefined, Status | undefined, boolean]
>([
  ['Where time is tracked', timed, undefined, 'start', true],
  ['Where it was committed', timed, 'commited', 'commited', false],
  ['Where nobody tracks time', untimed, undefined, undefined, false],
  ['Where the office has turned that off', untimed, 'paused', 'paused', true],
  ['While the building is not known', undefined, undefined, undefined, false],
  ['While that is so and a clock runs', undefined, 'running', 'running', true],
])('%s', (_, building, status, expected, awaits) => {
  const clock = status && { id: '17', module: 'pms' as const, status, ticks: 60, since: 0 };
  const clocked = { building, timer: { clock, other: undefined } };
  expect([clockStatus(clocked), awaitsTime(clocked)]).toEqual([expected, awaits]);
});
