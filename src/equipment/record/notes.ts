/** Notes that somebody may have formatted elsewhere: a few plain tags count, all else is text. */
const TAG = /<(\/?)(b|strong|i|em|u|p|div|br|ul|ol|li|span|font|a)\b[^<>]*>/gi;
/** They only say how their text looks, or where it leads. */
const WITHOUT_MEANING = ['span', 'font', 'a'];

export function formatted(notes: string): DocumentFragment {
  const whole = document.createDocumentFragment();
  const open: HTMLElement[] = [];
  const add = (node: string | Node) => (open.at(-1) ?? whole).append(node);
  let end = 0;
  for (const { 0: tag, 1: closes, 2: name = '', index } of notes.matchAll(TAG)) {
    add(asText(notes.slice(end, index)));
    end = index + tag.length;
    if (WITHOUT_MEANING.includes(name.toLowerCase())) continue;
    if (closes) {
      const opening = open.findLastIndex(({ localName }) => localName === name.toLowerCase());
      if (opening >= 0) open.length = opening;
      continue;
    }
    const element = document.createElement(name);
    add(element);
    if (element.localName !== 'br') open.push(element);
  }
  add(asText(notes.slice(end)));
  return whole;
}

/** Signs by their names, as far as notes have them. */
const SIGNS: Readonly<Record<string, string>> = {
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: '\u00a0',
  amp: '&',
  lsquo: '‘',
  rsquo: '’',
  ldquo: '“',
  rdquo: '”',
  ndash: '–',
  mdash: '—',
  hellip: '…',
  bull: '•',
  middot: '·',
  deg: '°',
  plusmn: '±',
  times: '×',
  frac12: '½',
  frac14: '¼',
  frac34: '¾',
  sup2: '²',
  sup3: '³',
  reg: '®',
  copy: '©',
  trade: '™',
};
/** What a letter may carry, such as the é in &eacute;. */
const MARKS: Readonly<Record<string, string>> = {
  grave: '\u0300',
  acute: '\u0301',
  circ: '\u0302',
  tilde: '\u0303',
  uml: '\u0308',
  ring: '\u030a',
  cedil: '\u0327',
};

const asText = (text: string) =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (sent, decimal, hex, name) => {
    if (!name)
      return signOf(decimal ? Number(decimal) : Number.parseInt(hex as string, 16)) ?? sent;
    const [, letter = '', mark = ''] = /^([a-z])([a-z]+)$/i.exec(name as string) ?? [];
    return SIGNS[name as string] ?? (MARKS[mark] ? (letter + MARKS[mark]).normalize() : sent);
  });

function signOf(code: number): string | undefined {
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : undefined;
}
