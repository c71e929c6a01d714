/** The mail to the support with all that explains a fault. The user sends it or not. */
import { exec } from '../../device/bridge.ts';
import { config } from '../session/config.ts';
import { getCalls, getRefusedCalls } from './queue.ts';
import { readErrorLog } from '../log/error-log.ts';

/** Opens the mail with the queued calls, in their order, those that the server has refused, and the error log. */
export async function generateErrorLogAndSendbyEmail(): Promise<void> {
  const body = ['', await queueLog(), '', '', ' Extra Trace Log', await readErrorLog()];
  await exec('Mail', 'compose', [
    {
      to: [config().supportEmail],
      subject: 'Vantro Transaction/Error Log',
      body: body.join('\r\n'),
    },
  ]);
}

async function queueLog(): Promise<string> {
  const now = new Date();
  const [waiting, refused] = await Promise.all([getCalls(), getRefusedCalls()]);
  const calls = [
    ...waiting.map(({ call }) => call),
    ...refused.map(({ call, serverResponse }) => ({ ...call, serverResponse })),
  ];
  return [
    `Transaction Queue Log generated on ${now.toDateString()}  at ${now.toTimeString()}`,
    ...calls.map((call, index) => `\r\nTransaction ${index + 1}.\r\n\r\n${JSON.stringify(call)}.`),
    ...(calls.length === 0 ? [' Queue is Empty'] : []),
  ].join('\r\n');
}
