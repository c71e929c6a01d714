/** Reads what the server has answered. A status of 200 alone says little: error pages carry it too. */
import { flag, record, type Fields } from '../text/decode.ts';
import { RequestFailure } from './failure.ts';

/** The reply as typed data, or a failure: nothing else may replace what is stored. */
export function decodeReply<T>(reply: string, decode: (fields: Fields) => T | undefined): T {
  const fields = parse(reply);
  if (isDenied(fields)) throw new RequestFailure('refused', 200);
  const decoded = fields && decode(fields);
  if (decoded === undefined) throw new RequestFailure('unreadable');
  return decoded;
}

/** In characters; a list of thousands is not read only to see that it is no denial. */
const LONGEST_NO = 10_000;

/** A page for people, about some trouble or with a login. */
export function isPage(reply: string): boolean {
  return reply.trimStart().startsWith('<');
}

/** Whether nothing was done: the session is dead, or a page was sent instead. */
export function saysNo(reply: string): boolean {
  if (isPage(reply)) return true;
  return reply.length <= LONGEST_NO && isDenied(parse(reply));
}

function isDenied(fields: Fields | undefined): boolean {
  return fields !== undefined && 'success' in fields && !flag(fields['success']);
}

/** Some replies are the JSON text of a JSON text. */
function parse(reply: string): Fields | undefined {
  let json: unknown = reply;
  try {
    while (typeof json === 'string') json = JSON.parse(json);
  } catch {
    return undefined;
  }
  return typeof json === 'object' && json !== null ? record(json) : undefined;
}
