/** Decodes HTML entities, such as &rsquo; and &#8211;, without the DOM. */

/** The named ones that people's texts contain. */
const CHARACTERS: Readonly<Record<string, string>> = {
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
/** Accents, as in &eacute; for é. */
const MARKS: Readonly<Record<string, string>> = {
  grave: '\u0300',
  acute: '\u0301',
  circ: '\u0302',
  tilde: '\u0303',
  uml: '\u0308',
  ring: '\u030a',
  cedil: '\u0327',
};

/** An unknown entity stays as it is. */
export const decodeEntities = (text: string): string =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (entity, decimal, hex, name: string) => {
    if (!name)
      return numbered(decimal ? Number(decimal) : Number.parseInt(hex as string, 16)) ?? entity;
    if (Object.hasOwn(CHARACTERS, name)) return CHARACTERS[name]!;
    const [, letter = '', mark = ''] = /^([a-z])([a-z]+)$/i.exec(name) ?? [];
    return MARKS[mark] ? (letter + MARKS[mark]).normalize() : entity;
  });

const numbered = (code: number): string | undefined =>
  code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : undefined;
