import { expect, test } from 'vitest';
import { startClient } from '../../testing/client.ts';
import { callLogin, readLoginReply } from './login-call.ts';

test.each([
  [['It is locked.', 'Call us.'], 'It is locked.'],
  ['It is locked.', 'It is locked.'],
  [undefined, 'Login unsuccessful. Please try again.'],
])('a refusal with the message %j tells the user: %s', async (message, told) => {
  await startClient({ session: null, server: () => ({ success: false, message }) });
  await expect(callLogin({ user: 'ann', password: 'x' })).rejects.toThrow(told);
});

test.each([
  '<html>Sign in to the hotel</html>',
  '',
  'null',
  '[]',
  '{"error":"busy"}',
  '{"success":true}',
  '{"success":null,"userId":501}',
  '{"success":"true","userId":0}',
])('takes %j for no answer', (reply) => {
  expect(() => readLoginReply(reply)).toThrow('unreadable');
});
