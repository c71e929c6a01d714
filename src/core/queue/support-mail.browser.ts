import { expect, test } from 'vitest';
import { provide } from '../../device/bridge.ts';
import type { MailMessage } from '../../device/services.ts';
import { makeCall } from './queue.ts';
import { setMode } from '../modes.ts';
import { changeReq } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import { logError } from '../errors.ts';
import { generateErrorLogAndSendbyEmail } from './support-mail.ts';

test('the support gets the queue and the errors, without passwords', async () => {
  const mails: MailMessage[] = [];
  await startClient();
  provide({ mail: { compose: async (mail) => void mails.push(mail) } });
  setMode('emulatedOffline', true);
  await generateErrorLogAndSendbyEmail();
  logError({ message: 'no row' });
  const write = (j_password: string) => changeReq({ j_password }, { module_name: 'global' });
  const signed = { signature: 'a secret picture' };
  await makeCall([
    write('secret\\'),
    changeReq({}, { enclosed: signed, formValues: [['NAME', 'secret']] }),
  ]);
  await generateErrorLogAndSendbyEmail();

  const [empty, full] = mails.map((mail) => mail.body);
  expect(empty).toContain(' Queue is Empty');
  expect(full).toMatch(
    /^\r\nTransaction Queue Log generated on .*\r\n\r\nTransaction 1\.\r\n\r\n\{.*"j_password":"\*{4}".*\}\.\r\n\r\nTransaction 2\.\r\n\r\n\{.*\}\.\r\n\r\n\r\n Extra Trace Log\r\nError message: no row\./,
  );
  expect(full).not.toContain('secret');
});
