/** Messages about tasks: a user's own, that they have read one, and that they send one. */
import type { Data } from '../data/data.ts';
import type { Matter, Message, User } from '../data/records.ts';
import { refuse, type Asked } from './route.ts';
import { sentFlag, sentId, sentTime } from './wire.ts';

export function messagesOf(data: Data, user: User): Message[] {
  return data.messages.filter(({ to }) => to === user);
}

export function listMessages({ data, user }: Asked): object {
  return {
    data: messagesOf(data, user).map((message) => ({
      id: sentId(message.id),
      objectId: message.matter.id,
      objectType: kindOf(message.matter),
      subject: message.subject,
      fromPartyName: message.from,
      dateCreated: sentTime(message.at),
      seen: sentFlag(message.id, message.isSeen),
    })),
  };
}

/**
 * Tells the kinds apart by which keys exist, not by their values, so the first matching test wins.
 * Giving another kind of matter an `equipment` key would turn its messages into 'pm'.
 */
function kindOf(matter: Matter): string {
  if ('equipment' in matter) return 'pm';
  if ('narrative' in matter) return 'inc';
  return 'kind' in matter ? 'insp' : 'wo';
}

export function readMessage({ data, user, parameters }: Asked): object {
  const id = Number(parameters.get('fmprids'));
  // Searches the user's own messages, so the id of a message to somebody else is refused as if it
  // did not exist.
  const message = messagesOf(data, user).find((one) => one.id === id);
  if (!message) return refuse('This message does not exist.');
  message.isSeen = true;
  return {};
}

/** People who can log in find it among their messages. All others get an e-mail or a text. */
export function sendMessage(matter: Matter, asked: Asked): [string, string] | undefined {
  const { data, user, parameters, at } = asked;
  const subject = parameters.get('comment') ?? '';
  // The id is the value of the field, not the number in its name: `pid_1=42` and `pid_2=57` give
  // 42 and 57.
  const ids = [...parameters]
    .filter(([name]) => /^pid_\d+$/.test(name))
    .map(([, id]) => Number(id));
  // Ids that belong neither to the contact nor to an assignee are dropped silently.
  const people = [matter.contact, ...data.assignees].filter(({ id }) => ids.includes(id));
  const told = [...people.map(({ name }) => name), parameters.get('misc_email')].filter(Boolean);
  // Returns before a message is stored, so a refused send leaves no trace. An empty or absent
  // `misc_email` has already been filtered out and does not count as a recipient.
  if (!subject || told.length === 0) return undefined;
  // Users are matched by their party object. A recipient without a user gets no entry here and
  // appears just in the history line.
  for (const to of data.users.filter(({ party }) => people.includes(party))) {
    const id = ++data.lastId;
    data.messages.push({ id, to, matter, subject, from: user.party.name, at, isSeen: false });
  }
  return [`Message "${subject}"`, `Sent to ${told.join(', ')}`];
}
