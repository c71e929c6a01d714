/** Reads what the server has answered. */
import { list, record, text, type Fields } from '../text/decode.ts';
import { RequestFailure } from './failure.ts';
import { isDenied, isObject, parse } from './verdict.ts';

/** The reply as typed data, or a failure: nothing else may replace what is stored. */
export function decodeReply<T>(reply: string, decode: (fields: Fields) => T | undefined): T {
  const json = parse(reply);
  if (isDenied(json)) throw new RequestFailure('refused', 200);
  const decoded = isObject(json) ? decode(record(json)) : undefined;
  if (decoded === undefined) throw new RequestFailure('unreadable');
  return decoded;
}

/** What the server has to say to the user; a page or a bare no says nothing. */
export function messageOf(reply: string): string {
  const { message } = record(parse(reply));
  return list(message, (line) => text(line)).join('\n') || text(message);
}

/** Some replies are the JSON text of a JSON text: gives that one. */
export function unwrap(reply: string): string {
  if (!reply.trimStart().startsWith('"')) return reply;
  try {
    return unwrap(String(JSON.parse(reply)));
  } catch {
    return reply;
  }
}
