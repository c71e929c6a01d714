import { expect, test } from 'vitest';
import { startClient } from '../../testing/client.ts';
import { callLogin, readLoginReply } from './login-call.ts';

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

test.each([
  [['It is locked.', 'Call us.'], 'It is locked.'],
  ['It is locked.', 'It is locked.'],
  [undefined, 'Login unsuccessful. Please try again.'],
])('a refusal with the message %j tells the user: %s', async (message, told) => {
  await startClient({ session: null, server: () => ({ success: false, message }) });
  await expect(callLogin({ user: 'ann', password: 'x' })).rejects.toThrow(told);
});

test.each(['<html>Sign in to the hotel</html>', '', 'null', '[]', '{"error":"busy"}'])(
  'takes %j for no answer',
  (reply) => {
    expect(() => readLoginReply(reply)).toThrow('unreadable');
  },
);
