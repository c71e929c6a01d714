/** Reads what the server has answered. */
import { list, record, text, type Fields } from '../text/decode.ts';
import { RequestFailure } from './failure.ts';
import { parse, readJSON } from './json.ts';
import { isDenied, isObject } from './verdict.ts';

export interface Reply<T> {
  /** As it can be stored. */
  readonly text: string;
  readonly value: T;
}

/** The reply as typed data, or a failure: nothing else may replace what is stored. */
export function decodeReply<T>(reply: string, decode: (fields: Fields) => T | undefined): Reply<T> {
  const { text: json = '', value } = readJSON(reply) ?? {};
  if (isDenied(value)) throw new RequestFailure('refused', 200);
  const decoded = isObject(value) ? decode(record(value)) : undefined;
  if (decoded === undefined) throw new RequestFailure('unreadable');
  return { text: json, value: decoded };
}

/** What the server has to say to the user; a page or a bare no says nothing. */
export function messageOf(reply: string): string {
  const { message } = record(parse(reply));
  return list(message, (line) => text(line)).join('\n') || text(message);
}
