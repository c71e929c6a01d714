/** Reads what the server has answered. A status of 200 alone says little: error pages carry it too. */
import { flag, list, record, text, type Fields } from '../text/decode.ts';
import { RequestFailure } from './failure.ts';

/** The reply as typed data, or a failure: nothing else may replace what is stored. */
export function decodeReply<T>(reply: string, decode: (fields: Fields) => T | undefined): T {
  const json = parse(reply);
  if (isDenied(json)) throw new RequestFailure('refused', 200);
  const decoded = isObject(json) ? decode(record(json)) : undefined;
  if (decoded === undefined) throw new RequestFailure('unreadable');
  return decoded;
}

/** Whether the server has taken a write. It may answer nothing at all, but no page and no other text. */
export function isTaken(reply: string): boolean {
  if (reply.trim() === '') return true;
  const json = parse(reply);
  return json !== undefined && !isDenied(json);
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

/** In characters; a list of thousands is not read only to see that it is no denial. */
const LONGEST_NO = 10_000;

/** Whether a read was denied: the session is dead, or a page was sent instead. */
export function saysNo(reply: string): boolean {
  if (reply.trimStart().startsWith('<')) return true;
  return reply.length <= LONGEST_NO && isDenied(parse(reply));
}

function isDenied(json: unknown): boolean {
  return isObject(json) && 'success' in json && !flag(json.success);
}

const isObject = (json: unknown): json is object => typeof json === 'object' && json !== null;

/** Undefined when it is no JSON. Some replies are the JSON text of a JSON text. */
function parse(reply: string): unknown {
  try {
    const json: unknown = JSON.parse(reply);
    return typeof json === 'string' ? (parse(json) ?? json) : json;
  } catch {
    return undefined;
  }
}
