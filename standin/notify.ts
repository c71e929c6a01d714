/**
 * Sends a notification to each phone that has just subscribed, about one of its user's messages, to try it
 * out.
 */
import type { Message } from './data/records.ts';
import { readSubscription, type PushSender } from './push.ts';

/** Time enough to put the phone away. */
const DELAY = 10_000;

const known = new Set<string>();

export function welcome(
  phone: string | null,
  push: PushSender,
  messages: readonly Message[],
): void {
  const subscription = readSubscription(phone);
  const message = messages.find(({ isSeen }) => !isSeen);
  if (!subscription || !message || known.has(subscription.endpoint)) return;
  known.add(subscription.endpoint);
  const { matter, from, subject } = message;
  const payload = { boType: 'wo', boId: matter.id, message: `${from}: ${subject}` };
  const send = () =>
    void push.send(subscription, payload).catch((error: unknown) => {
      console.log(`A notification could not be sent. ${String(error)}`);
    });
  setTimeout(send, DELAY).unref();
}
