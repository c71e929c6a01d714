/**
 * Parses all replies of the server. Some are JSON within a JSON string, and some servers don't escape the
 * backslashes in their texts.
 */
interface Parsed {
  /** Valid JSON, which can be stored and parsed as usual. */
  readonly text: string;
  readonly value: unknown;
}

/** Undefined for an error page, and for whatever else is no JSON. */
export function readJSON(reply: string): Parsed | undefined {
  const parsed = parseText(reply) ?? parseText(withEscapedBackslashes(reply));
  return typeof parsed?.value === 'string' ? (readJSON(parsed.value) ?? parsed) : parsed;
}

export const parse = (reply: string): unknown => readJSON(reply)?.value;

function parseText(text: string): Parsed | undefined {
  try {
    return { text, value: JSON.parse(text) };
  } catch {
    return undefined;
  }
}

/** A backslash before a quotation mark escapes that already. */
const withEscapedBackslashes = (text: string) =>
  text.replaceAll('\\', '\\\\').replaceAll('\\\\"', '\\"');
