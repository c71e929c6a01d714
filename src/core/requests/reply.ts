/** Decodes the server's replies. */
import { listOfTexts, record, type Fields } from '../text/decode.ts';
import { RequestFailure } from './failure.ts';
import { parse, readJSON } from './json.ts';
import { isDenied, isObject } from './verdict.ts';

export interface Reply<T> {
  /** Valid JSON, which can be stored. */
  readonly text: string;
  readonly value: T;
}

/** Returns typed data, or throws: a rejection or a reply of the wrong shape must not replace stored data. */
export function decodeReply<T>(reply: string, decode: (fields: Fields) => T | undefined): Reply<T> {
  const { text: json = '', value } = readJSON(reply) ?? {};
  if (isDenied(value)) throw new RequestFailure('refused', 200);
  const decoded = isObject(value) ? decode(record(value)) : undefined;
  if (decoded === undefined) throw new RequestFailure('unreadable');
  return { text: json, value: decoded };
}

/** The server's message to the user; '' for a reply without one, such as an error page. */
export function messageOf(reply: string): string {
  const { message } = record(parse(reply));
  return listOfTexts(message).join('\n');
}
