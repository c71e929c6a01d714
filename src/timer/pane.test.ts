import { expect, test } from 'vitest';
import type { Status } from './clock.ts';
import { LABELS, viewOf, viewOfGone, type View } from './pane.ts';

const words = { record: 'the work order', timer: 'Work Order', short: 'WO' };

const offeredIn = ({ roles }: View) => roles.map((role) => LABELS[role]).join(', ');

test.each<[Status, object, string | undefined]>([
  ['start', {}, 'Keep track of your time: Start Work'],
  ['running', {}, 'Logging time: Pause Work, Stop Work'],
  ['paused', {}, 'Paused: Resume Work, Stop Work'],
  ['stopped', {}, 'Timer Stopped: Resume, Commit'],
  ['commited', {}, undefined],
  ['start', { hasOther: true }, 'Another timer is running: Switch to Running Timer'],
  ['paused', { hasOther: true }, 'Another timer is running: Switch to Running Timer'],
  ['stopped', { hasOther: true }, 'Another timer is running: Switch to Running Timer'],
  ['start', { isHeld: true }, 'On Hold: '],
  ['running', { isHeld: true }, 'On Hold: '],
  ['stopped', { isHeld: true }, 'On Hold: '],
  ['paused', { isHeld: true, hasOther: true }, 'Another timer is running: Switch to Running Timer'],
  ['commited', { isHeld: true, hasOther: true }, undefined],
])('A clock in %s, where %j, offers %s', (status, state, expected) => {
  const view = viewOf({ status, hasOther: false, isHeld: false, ...state }, words);
  expect(view && `${view.caption}: ${offeredIn(view)}`).toBe(expected);
});

test.each<[Status, string | undefined]>([
  ['start', undefined],
  ['running', 'Pause Work, Discard Timer'],
  ['paused', 'Discard Timer'],
  ['stopped', 'Discard Timer'],
  ['commited', undefined],
])('A clock in %s, whose record is gone, offers %s', (status, expected) => {
  const view = viewOfGone(status);
  expect(view && offeredIn(view)).toBe(expected);
});
