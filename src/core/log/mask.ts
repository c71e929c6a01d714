/**
 * Takes passwords, session tokens and cookies out of texts that people will read or send on, and all that
 * is said of the persons in an incident.
 */
const SECRET = String.raw`j_password|QTOK|JSESSIONID|(?:set-)?cookie|FV_P_\w+`;

/** `"QTOK":"…"`, also inside a text that is itself quoted in JSON, as often as it may be. */
const QUOTED = new RegExp(String.raw`((?:${SECRET})\\*"\s*:\s*)(\\*")[^]*?(?<!\\)\2`, 'gi');
/** The same with a number: its name has the same quotes around it as a text would have. */
const NUMBER = new RegExp(String.raw`((?:${SECRET})(\\*")\s*:\s*)-?\d[\d.e+-]*`, 'gi');
/** `QTOK: …` on a line of its own. */
const HEADER = new RegExp(String.raw`^((?:${SECRET}):\s*).*$`, 'gim');
/** `j_password=…` among the parameters of an address or a form. */
const PARAMETER = new RegExp(String.raw`((?:${SECRET})=)[^&;\s"'\\]*`, 'gi');
/** The history tells who was added to an incident. */
const NAMED = /\b(party: )[^]*?(?=\\*"\s*[,}\]])/g;

export function mask(text: string): string {
  return text
    .replace(QUOTED, '$1$2****$2')
    .replace(NUMBER, '$1$2****$2')
    .replace(HEADER, '$1****')
    .replace(PARAMETER, '$1****')
    .replace(NAMED, '$1****');
}
