import { expect, test } from 'vitest';
import { decodeRow } from '../work-order.ts';
import { sortRows, SORTS, type Sort } from './sorting.ts';

const now = new Date(2024, 4, 10, 12).getTime();
const target = (dueDate: string, hasBeenMet = false) => ({ dueDate, hasBeenMet });

/** Each named by what it is, from the 1st to the 9th of May. */
const rows = Object.entries({
  'plain, older': { dateCreated: '2024-05-01 08:00:00' },
  'plain, newer': { dateCreated: '2024-05-02 08:00:00' },
  critical: { dateCreated: '2024-05-04 08:00:00', alert: 'true' },
  'critical, older': { dateCreated: '2024-05-03 08:00:00', alert: true },
  'promise broken': {
    dateCreated: '2024-05-05 08:00:00',
    targetThresholdArray: [target('2024-05-11 08:00:00'), target('2024-05-09 08:00:00')],
  },
  'promise broken before': {
    dateCreated: '2024-05-06 08:00:00',
    targetThresholdArray: [target('2024-05-06 09:00:00', true), target('2024-05-08 08:00:00')],
  },
  'unread and critical': {
    dateCreated: '2024-05-07 08:00:00',
    alert: true,
    hasAcknowledged: false,
  },
  'unread, newer': { dateCreated: '2024-05-09 08:00:00', hasAcknowledged: 'false' },
  'unread, older': { dateCreated: '2024-05-08 08:00:00', hasAcknowledged: false },
  held: { dateCreated: '2024-04-30 08:00:00', isHeld: true },
}).map(([name, fields]) => decodeRow({ hasAcknowledged: true, categoryIssue: name, ...fields }));

const sorted = (sort: Sort, mustAcknowledge = true) =>
  sortRows(rows, sort, { mustAcknowledge, now }).map(({ categoryIssue }) => categoryIssue);

test('What has to be seen to first stands on top', () => {
  expect(sorted(SORTS[0])).toEqual([
    'unread and critical',
    'unread, older',
    'unread, newer',
    'critical, older',
    'critical',
    'promise broken before',
    'promise broken',
    'plain, newer',
    'plain, older',
    'held',
  ]);
});

test('Nothing waits for an acknowledgement where none is asked for', () => {
  expect(sorted(SORTS[0], false).slice(0, 4)).toEqual([
    'critical, older',
    'critical',
    'unread and critical',
    'promise broken before',
  ]);
});

test.each([
  [SORTS[1], ['held', 'plain, older', 'plain, newer']],
  [SORTS[2], ['unread, newer', 'unread, older', 'unread and critical']],
  [SORTS[3], ['unread and critical', 'critical', 'critical, older', 'unread, newer']],
  [SORTS[4], ['held', 'unread, newer', 'unread, older']],
])('%s', (sort, first) => {
  expect(sorted(sort).slice(0, first.length)).toEqual(first);
});
