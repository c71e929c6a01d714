import { expect, test } from 'vitest';
import { decodeBuilding } from '../../buildings/building.ts';
import { decodeSession } from '../../core/session/session-decode.ts';
import type { Status } from '../../timer/clock.ts';
import { decodeWorkOrder } from '../work-order.ts';
import { offersOf, type NextStep } from './offers.ts';

const ME = 7501;
const strict = { partyId: ME, isShowAcknowledge: true, isShowArrival: true, workOrderEdit: true };
const fresh = { assignToSelected: ME, status: 'Open', isResourceRequest: false };
const acknowledged = { ...fresh, hasAcknowledged: true };
const arrived = { ...acknowledged, hasArrived: true };
const timedElsewhere = { ...arrived, timeTrackingOrigHours: 1.08 };
const dispatcher = { canAssign: true };

const SERVER = { protocol: 'https', endpoint: 'example.com' } as const;

/** `status` is that of the work clock, where the building has one. */
function offers(order: object, rules: object = {}, building: object = {}, status?: Status) {
  const clock = { id: '17', module: 'workorders', ticks: 60, since: 0 } as const;
  return offersOf({
    record: decodeWorkOrder(order),
    session: decodeSession({ ...strict, ...rules }, SERVER, ''),
    building: decodeBuilding({ ...building, hasMobileTimeTracking: status !== undefined }),
    timer: {
      clock: !status || status === 'start' ? undefined : { ...clock, status },
      other: undefined,
    },
  });
}

test.each<[string, object, object, NextStep]>([
  ['is new', fresh, {}, 'acknowledge'],
  ['is acknowledged', acknowledged, {}, 'arrive'],
  ['is under way', arrived, {}, undefined],
  ['is held before it was acknowledged', { ...fresh, isHeld: true }, {}, 'resolveToAcknowledge'],
  ['is held before the arrival', { ...acknowledged, isHeld: true }, {}, 'resolveToArrive'],
  ['is held while under way', { ...arrived, isHeld: true }, {}, 'resolveToWork'],
  ['is scheduled', { ...fresh, status: 'Scheduled' }, {}, 'scheduled'],
  ['is scheduled for another', { status: 'Scheduled', assignToSelected: 9 }, {}, 'scheduled'],
  ['was closed without anybody there', { ...fresh, status: 'Closed' }, {}, undefined],
  ['is another’s', { ...fresh, assignToSelected: 9 }, {}, undefined],
  ['is an open estimate', { ...fresh, estimateIssue: 'true', estimateOpen: true }, {}, undefined],
  ['is new, and nobody has to acknowledge', fresh, { isShowAcknowledge: false }, 'arrive'],
  [
    'is new, and there are no such rules',
    fresh,
    { isShowAcknowledge: false, isShowArrival: false },
    undefined,
  ],
])('The next step of a work order that %s', (_state, order, rules, step) => {
  expect(offers(order, rules).nextStep).toBe(step);
});

test.each<[string, object, object, { comment: boolean; status: boolean }]>([
  ['before it is acknowledged', fresh, {}, { comment: false, status: false }],
  ['before the arrival', acknowledged, {}, { comment: false, status: true }],
  ['under way', arrived, {}, { comment: true, status: true }],
  ['closed', { ...arrived, status: 'Closed' }, {}, { comment: true, status: true }],
  [
    'given to another meanwhile',
    { ...arrived, assignToSelected: 9 },
    {},
    { comment: false, status: true },
  ],
  [
    'taken back meanwhile',
    { ...arrived, assignToSelected: '0' },
    {},
    { comment: false, status: false },
  ],
  [
    'nobody’s, where nobody has to acknowledge',
    { status: 'Open' },
    { isShowAcknowledge: false },
    { comment: false, status: true },
  ],
  [
    'an open estimate',
    { ...arrived, estimateIssue: true, estimateOpen: true },
    {},
    { comment: false, status: false },
  ],
])('Comment and status of a work order %s', (_state, order, rules, expected) => {
  expect(offers(order, rules)).toMatchObject(expected);
});

test.each([
  ['may be edited', fresh, {}, true],
  ['is scheduled', { ...fresh, status: 'Scheduled' }, {}, false],
  ['is a resource request', { ...fresh, isResourceRequest: 'true' }, {}, false],
  ['doesn’t say whether it is one', { ...fresh, isResourceRequest: undefined }, {}, false],
  ['is only read by this user', fresh, { workOrderEdit: 'false' }, false],
])('The details of a work order that %s', (_state, order, rules, editable) => {
  expect(offers(order, rules).editDetails).toBe(editable);
});

const vendor = { vendorEmployee: 'true' };

test.each<[string, object, object, Status | undefined, { assign: boolean; take: boolean }]>([
  ['nobody’s', { status: 'New' }, {}, undefined, { assign: false, take: true }],
  ['another’s', { assignToSelected: 9 }, {}, undefined, { assign: false, take: true }],
  ['their own', arrived, {}, undefined, { assign: false, take: false }],
  ['scheduled', { status: 'Scheduled' }, {}, undefined, { assign: false, take: false }],
  ['nobody’s', { status: 'New' }, dispatcher, undefined, { assign: true, take: false }],
  ['their own', arrived, dispatcher, undefined, { assign: true, take: false }],
  ['their own', arrived, dispatcher, 'start', { assign: true, take: false }],
  ['their own', arrived, dispatcher, 'stopped', { assign: false, take: false }],
  ['their own', arrived, dispatcher, 'commited', { assign: true, take: false }],
  ['scheduled', { status: 'Scheduled' }, dispatcher, undefined, { assign: false, take: false }],
])('Who can get a work order that is %s: %j %j %s', (_state, order, rules, status, expected) => {
  expect(offers(order, rules, {}, status)).toMatchObject(expected);
});

test.each<[string, object, object, object, boolean]>([
  ['its building allows it', arrived, {}, { hasWOMobileClose: true }, true],
  ['its building doesn’t', arrived, {}, {}, false],
  ['it is held', { ...arrived, isHeld: true }, {}, { hasWOMobileClose: true }, false],
  ['it is closed', { ...arrived, status: 'Closed' }, {}, { hasWOMobileClose: true }, false],
  ['nobody has acknowledged it', fresh, {}, { hasWOMobileClose: true }, false],
  ['a vendor works on it', arrived, vendor, {}, true],
  ['a vendor completes it', arrived, { ...vendor, isShowComplete: true }, {}, false],
  [
    'a vendor who may close completes it',
    arrived,
    { ...vendor, isShowComplete: true, superVendor: true },
    {},
    true,
  ],
])('Whether a work order can be closed when %s', (_state, order, rules, building, isOffered) => {
  expect(offers(order, rules, building).closeFromStatus).toBe(isOffered);
});

test.each<[string, object, Status | undefined, boolean]>([
  ['it is under way', arrived, undefined, true],
  ['nobody has arrived', acknowledged, undefined, false],
  ['it is held', { ...arrived, isHeld: true }, undefined, false],
  ['it is completed', { ...arrived, status: 'Completed' }, undefined, false],
  ['its clock stands still', arrived, 'stopped', false],
  ['its time is committed', arrived, 'commited', true],
  ['its time was committed on another phone', timedElsewhere, 'start', true],
  ['it is worked on again since then', timedElsewhere, 'running', false],
])('Whether a work order can end with its hours when %s', (_state, order, status, isOffered) => {
  expect(offers(order, {}, {}, status).close).toBe(isOffered);
});

test.each<[string, object, Status, boolean]>([
  ['runs', arrived, 'running', false],
  ['has its time committed', arrived, 'commited', true],
  ['was never started', { ...arrived, assignToSelected: 9 }, 'start', false],
  ['is on a colleague’s phone', { ...timedElsewhere, assignToSelected: 9 }, 'start', true],
])('Whether a work order can be closed when its clock %s', (_state, order, status, isOffered) => {
  expect(offers(order, {}, { hasWOMobileClose: true }, status).closeFromStatus).toBe(isOffered);
});

test.each<[string, object, Status, { start: boolean; nextStep: NextStep; labor: boolean }]>([
  ['new', fresh, 'start', { start: false, nextStep: 'acknowledge', labor: false }],
  // Starting the clock counts as the arrival.
  ['acknowledged', acknowledged, 'start', { start: true, nextStep: undefined, labor: false }],
  [
    'held before the arrival',
    { ...acknowledged, isHeld: true },
    'start',
    { start: true, nextStep: 'resolveToArrive', labor: false },
  ],
  ['under way', arrived, 'running', { start: false, nextStep: undefined, labor: false }],
  ['done', arrived, 'commited', { start: false, nextStep: undefined, labor: true }],
  [
    'done on another phone',
    timedElsewhere,
    'start',
    { start: true, nextStep: undefined, labor: true },
  ],
  [
    'given away and back while the clock runs',
    acknowledged,
    'running',
    { start: false, nextStep: 'arrive', labor: false },
  ],
  [
    'given to another while the clock runs',
    { ...arrived, assignToSelected: 9 },
    'running',
    { start: false, nextStep: undefined, labor: false },
  ],
  [
    'closed before the time is committed',
    { ...arrived, status: 'Closed' },
    'stopped',
    { start: false, nextStep: undefined, labor: false },
  ],
  [
    'another’s',
    { ...arrived, assignToSelected: 9 },
    'start',
    { start: false, nextStep: undefined, labor: false },
  ],
  [
    'closed',
    { ...arrived, status: 'Closed' },
    'start',
    { start: false, nextStep: undefined, labor: false },
  ],
  [
    'an open estimate',
    { ...arrived, estimateIssue: true, estimateOpen: true },
    'start',
    { start: false, nextStep: undefined, labor: false },
  ],
])('Where time is tracked, a work order that is %s', (_state, order, status, expected) => {
  expect(offers(order, {}, {}, status)).toMatchObject(expected);
});
