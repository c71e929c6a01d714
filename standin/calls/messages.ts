/** A user's messages about work orders, and that they have read one. */
import type { Data } from '../data/data.ts';
import type { Message, User } from '../data/records.ts';
import { refuse, type Asked } from './route.ts';
import { sentFlag, sentId, sentTime } from './wire.ts';

export function messagesOf(data: Data, user: User): Message[] {
  return data.messages.filter(({ to }) => to === user);
}

export function listMessages({ data, user }: Asked): object {
  return {
    data: messagesOf(data, user).map((message) => ({
      id: sentId(message.id),
      objectId: message.order.id,
      objectType: 'wo',
      subject: message.subject,
      fromPartyName: message.from,
      dateCreated: sentTime(message.at),
      seen: sentFlag(message.id, message.isSeen),
    })),
  };
}

export function readMessage({ data, user, parameters }: Asked): object {
  const id = Number(parameters.get('fmprids'));
  const message = messagesOf(data, user).find((one) => one.id === id);
  if (!message) return refuse('This message does not exist.');
  message.isSeen = true;
  return {};
}
