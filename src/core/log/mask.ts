/**
 * Takes passwords, session tokens and cookies out of texts that people will read or send on, all that is
 * said of the persons in an incident, and signatures with the names of who has signed.
 */
const SECRET = String.raw`j_password|QTOK|JSESSIONID|(?:set-)?cookie|FV_P_\w+|FV_EMGSVC_PERSON|emrgPerson|signatureName\w+`;

/** The history tells who was added to an incident, and a signature whose it is. */
const NAMED = String.raw`(\\*)"(?:[^"\\]|\\+[^"\\])*?\b(?:party: |signed by )`;
/** The beginning of `"QTOK":"…"`, also inside a text that is itself quoted in JSON, as often as it may be. */
const QUOTED = new RegExp(String.raw`(?:${SECRET})\\*"\s*:\s*(\\*)"|${NAMED}`, 'gi');
/** The same with a number: its name has the same quotes around it as a text would have. */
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
    // It may stand in a value that is masked already.
    if (index < from) continue;
    const start = index + beginning.length;
    masked += `${text.slice(from, start)}****`;
    from = endOf(text, start, (ofValue ?? ofText).length);
  }
  return masked + text.slice(from);
}

/**
 * Where a quoted value ends, before the backslashes of its last quote. Each time that a text is quoted
 * doubles its backslashes, and adds one to its quotes: so those that belong to the value are known.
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
