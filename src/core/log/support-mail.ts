/** The mail to the support with all that explains a fault. The user sends it or not. */
import { exec } from '../../device/bridge.ts';
import { config } from '../config.ts';
import { readErrorLog } from './error-log.ts';
import { mask } from './mask.ts';

/** Opens the mail with the queued calls, in their order, and the error log. */
export async function generateErrorLogAndSendbyEmail(calls: readonly unknown[]): Promise<void> {
  const body = ['', queueLog(calls), '', '', ' Extra Trace Log', await readErrorLog()];
  await exec('Mail', 'compose', [
    {
      to: [config().supportEmail],
      subject: 'Vantro Transaction/Error Log',
      body: body.join('\r\n'),
    },
  ]);
}

function queueLog(calls: readonly unknown[]): string {
  const now = new Date();
  return [
    `Transaction Queue Log generated on ${now.toDateString()}  at ${now.toTimeString()}`,
    ...calls.map(
      (call, index) => `\r\nTransaction ${index + 1}.\r\n\r\n${mask(JSON.stringify(call))}.`,
    ),
    ...(calls.length === 0 ? [' Queue is Empty'] : []),
  ].join('\r\n');
}
