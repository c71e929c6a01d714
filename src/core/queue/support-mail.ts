/**
 * Prepares an e-mail to the support with the queue and the error log. The user decides whether to send it.
 */
import { device } from '../../device/bridge.ts';
import { config } from '../session/config.ts';
import { getCalls, getRefusedCalls } from './queue.ts';
import { readErrorLog } from '../log/error-log.ts';
import { mask } from '../log/mask.ts';
import type { QueuedWrite } from './write.ts';

export async function generateErrorLogAndSendbyEmail(): Promise<void> {
  const body = ['', await queueLog(), '', '', ' Extra Trace Log', await readErrorLog()];
  await device.mail.compose({
    to: [config().supportEmail],
    subject: 'Vantro Transaction/Error Log',
    body: body.join('\r\n'),
  });
}

async function queueLog(): Promise<string> {
  const now = new Date();
  const [waiting, refused] = await Promise.all([getCalls(), getRefusedCalls()]);
  const calls = [
    ...waiting.map(({ write }) => explain(write)),
    ...refused.map(({ write, serverResponse }) => ({ ...explain(write), serverResponse })),
  ];
  return [
    `Transaction Queue Log generated on ${now.toDateString()}  at ${now.toTimeString()}`,
    ...calls.map(
      (call, index) => `\r\nTransaction ${index + 1}.\r\n\r\n${mask(JSON.stringify(call))}.`,
    ),
    ...(calls.length === 0 ? [' Queue is Empty'] : []),
  ].join('\r\n');
}

/** Without pictures and form values: the parameters say the same. */
export function explain(call: QueuedWrite | undefined): Partial<QueuedWrite> | undefined {
  const { enclosed: _, formValues: __, ...told } = call ?? {};
  return call && told;
}
