import { expect, test } from 'vitest';
import { provide } from '../../device/bridge.ts';
import type { MailMessage } from '../../device/services.ts';
import { webServices } from '../../device/web/services.ts';
import { TABLES } from '../store/database.ts';
import { logError } from './error-log.ts';
import { generateErrorLogAndSendbyEmail } from './support-mail.ts';

test('the support gets the queue and the errors, without passwords', async () => {
  const mails: MailMessage[] = [];
  provide({
    ...webServices({ database: crypto.randomUUID(), tables: TABLES }),
    Mail: { compose: async (mail) => void mails.push(mail) },
  });
  logError({ message: 'no row' });
  await generateErrorLogAndSendbyEmail([
    { url: 'OBMB?subTT=UpdateWO' },
    { forcePostData: 'j_username=ann&j_password=secret&tz=1' },
  ]);
  await generateErrorLogAndSendbyEmail([]);

  const [full, empty] = mails.map((mail) => mail.body);
  expect(full).toMatch(
    /^\r\nTransaction Queue Log generated on .*\r\n\r\nTransaction 1\.\r\n\r\n\{"url":"OBMB\?subTT=UpdateWO"\}\.\r\n\r\nTransaction 2\.\r\n\r\n.*j_password=\*\*\*\*&tz=1"\}\.\r\n\r\n\r\n Extra Trace Log\r\nError message: no row\./,
  );
  expect(empty).toContain(' Queue is Empty');
});
