import { expect, test } from 'vitest';
import { RequestFailure } from './failure.ts';
import { judge } from './verdict.ts';

const LONG = ' '.repeat(20_000);

test.each([
  ['{"success":true}', 'accepted'],
  ['{}', 'accepted'],
  ['{"success":null}', 'accepted'],
  ['{"success":""}', 'accepted'],
  [String.raw`{"success":true,"path":"P:\Work"}`, 'accepted'],
  [String.raw`{"success":false,"path":"P:\Work"}`, 'rejected'],
  ['[]', 'accepted'],
  [`{"data":[${LONG}]}`, 'accepted'],
  ['{"success":false}', 'rejected'],
  [JSON.stringify('{"success":"false"}'), 'rejected'],
  ['\n<html></html>', 'trouble'],
  [`<html>${LONG}</html>`, 'trouble'],
  ['Busy', 'trouble'],
  ['', 'trouble'],
])('the reply %.30j means: %s', (reply, verdict) => {
  expect(judge(reply)).toBe(verdict);
});

test.each([
  [0, 'no network'],
  [401, 'dead session'],
  [403, 'dead session'],
  [404, 'trouble'],
  [413, 'rejected'],
  [414, 'rejected'],
  [431, 'rejected'],
  [500, 'trouble'],
  [503, 'trouble'],
])('status %i means: %s', (status, verdict) => {
  expect(judge(new RequestFailure('refused', status))).toBe(verdict);
});
