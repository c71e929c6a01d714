/**
 * The one reader for all that the server says. Some of it is the JSON text of a JSON text, and some
 * servers leave backslashes in texts as they are, which is no JSON.
 */
interface Read {
  /** As it can be stored: whoever reads it again needs to know nothing of all that. */
  readonly text: string;
  readonly value: unknown;
}

/** Undefined for an error page, and whatever else is no JSON. */
export function readJSON(reply: string): Read | undefined {
  const read = parseText(reply) ?? parseText(withEscapedBackslashes(reply));
  return typeof read?.value === 'string' ? (readJSON(read.value) ?? read) : read;
}

export const parse = (reply: string): unknown => readJSON(reply)?.value;

function parseText(text: string): Read | undefined {
  try {
    return { text, value: JSON.parse(text) };
  } catch {
    return undefined;
  }
}

/** Those before a quotation mark belong to it. */
const withEscapedBackslashes = (text: string) =>
  text.replaceAll('\\', '\\\\').replaceAll('\\\\"', '\\"');
