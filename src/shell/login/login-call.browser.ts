import { expect, test } from 'vitest';
import { readLoginReply } from './login-call.ts';

test.each([
  ['as JSON', String.raw`{"success":true,"name":"Ann \\ \"Bo\" \u00e9"}`, 'Ann \\ "Bo" é'],
  [
    'with bare backslashes',
    String.raw`{"success":true,"name":"CORP\ann, \"Bo\""}`,
    'CORP\\ann, "Bo"',
  ],
])('reads a reply %s', (_, reply, name) => {
  expect(readLoginReply(reply)).toEqual({ success: true, name });
});

test.each(['<html>Sign in to the hotel</html>', '', 'null', '[]', '{"error":"busy"}'])(
  'takes %j for no answer',
  (reply) => {
    expect(() => readLoginReply(reply)).toThrow('unreadable');
  },
);
