/**
 * Masks what must not be read in logs: passwords, session tokens and cookies, the details of persons in an
 * incident, and signatures with the names of those who signed.
 */
const SECRET = String.raw`j_password|QTOK|JSESSIONID|(?:set-)?cookie|FV_P_\w+|FV_EMGSVC_PERSON|emrgPerson|signatureName\w+`;

/** Texts that end in a name: in an incident's history, and beside a signature. */
const NAMED = String.raw`(\\*)"(?:[^"\\]|\\+[^"\\])*?\b(?:party: |signed by )`;
/** The beginning of `"QTOK":"…"`, also inside JSON that is itself a string in JSON, at any depth. */
const QUOTED = new RegExp(String.raw`(?:${SECRET})\\*"\s*:\s*(\\*)"|${NAMED}`, 'gi');
/** The same with a number. It is masked as a text, with the same quotes as its name has. */
const NUMBER = new RegExp(String.raw`((?:${SECRET})(\\*")\s*:\s*)-?\d[\d.e+-]*`, 'gi');
/** `QTOK: …` on a line of its own. */
const HEADER = new RegExp(String.raw`^((?:${SECRET}):\s*).*$`, 'gim');
/** `j_password=…` among the parameters of an address or a form. */
const PARAMETER = new RegExp(String.raw`((?:${SECRET})=)[^&;\s"'\\]*`, 'gi');
/** Who has signed, among parameters. */
const SIGNED = /\b(signed%20by%20)[^&;\s"'\\]*/gi;
/** A picture as text, after its type. */
const PICTURE = /(base64(?:\\*"\s*,\s*\\*"|,))(?:[a-z\d+=]|\\*\/)+/gi;

export function mask(text: string): string {
  return maskQuoted(text)
    .replace(NUMBER, '$1$2****$2')
    .replace(HEADER, '$1****')
    .replace(PARAMETER, '$1****')
    .replace(SIGNED, '$1****')
    .replace(PICTURE, '$1****');
}

function maskQuoted(text: string): string {
  let masked = '';
  let from = 0;
  for (const { 0: beginning, 1: ofValue, 2: ofText = '', index } of text.matchAll(QUOTED)) {
    // This match lies inside a value that is masked already.
    if (index < from) continue;
    const start = index + beginning.length;
    masked += `${text.slice(from, start)}****`;
    from = endOf(text, start, (ofValue ?? ofText).length);
  }
  return masked + text.slice(from);
}

/**
 * Where a quoted value ends: before its closing quote, and before the backslashes that this quote has itself.
 * Each level of JSON doubles all backslashes and puts one more before each quote, so the number of
 * backslashes before a quote says whether it closes the value or is part of it.
 */
function endOf(text: string, start: number, slashes: number): number {
  for (let quote = text.indexOf('"', start); quote >= 0; quote = text.indexOf('"', quote + 1)) {
    let first = quote;
    while (first > start && text[first - 1] === '\\') first -= 1;
    const isLast = (quote - first - slashes) % (2 * (slashes + 1)) === 0;
    if (isLast) return quote - slashes;
  }
  return text.length;
}
