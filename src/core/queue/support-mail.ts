/** The mail to the support with all that explains a fault. The user sends it or not. */
import { exec } from '../../device/bridge.ts';
import { config } from '../session/config.ts';
import { getCalls, getRefusedCalls } from './queue.ts';
import { readErrorLog } from '../log/error-log.ts';
import { mask } from '../log/mask.ts';
import type { QueuedWrite } from './write.ts';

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
    ...waiting.map(({ call }) => explain(call)),
    ...refused.map(({ call, serverResponse }) => ({ ...explain(call), serverResponse })),
  ];
  return [
    `Transaction Queue Log generated on ${now.toDateString()}  at ${now.toTimeString()}`,
    ...calls.map(
      (call, index) => `\r\nTransaction ${index + 1}.\r\n\r\n${mask(JSON.stringify(call))}.`,
    ),
    ...(calls.length === 0 ? [' Queue is Empty'] : []),
  ].join('\r\n');
}

/** Without pictures and signatures, and without what the user has entered: the parameters tell it. */
export function explain(call: QueuedWrite | undefined): Partial<QueuedWrite> | undefined {
  const { enclosed: _, formValues: __, ...told } = call ?? {};
  return call && told;
}
