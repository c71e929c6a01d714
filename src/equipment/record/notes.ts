/**
 * Notes that somebody may have formatted elsewhere: a few plain tags count. HTML's others go, and what they
 * hold stays, with a line for each row of a table. All else is text.
 */
const TAG = /<(\/?)([a-z][a-z\d]*)\b[^<>]*>/gi;
/** Comes along with what is copied from elsewhere, and is for no reader. */
const UNREAD = /<!--.*?-->|<(style|script)\b.*?<\/\1\s*>/gis;

const KEPT = /^(b|strong|i|em|u|br|p|div|ul|ol|li)$/;
/** Nobody types these: they are HTML's wherever they stand. */
const DROPPED = /^(span|font|a|img|h[1-6]|hr|table|thead|tbody|tfoot|col|tr|td|th)$/;
/** What they hold has lines of its own. */
const BLOCK =
  /^(p|div|ul|ol|li|h[1-6]|hr|tr|caption|d[ltd]|pre|blockquote|center|address|article|section|header|footer)$/;
const TABLE = /^(table|thead|tbody|tfoot|col|td|th)$/;
const EMPTY = /^(br|hr|img|col)$/;

interface Open {
  readonly name: string;
  /** Takes what it holds. */
  readonly holder: Node;
}

export function formatted(sent: string): DocumentFragment {
  const notes = sent.replace(UNREAD, '');
  const isMarkup = markupIn(notes);
  const whole = document.createDocumentFragment();
  const open: Open[] = [{ name: '', holder: whole }];
  let end = 0;
  for (const { 0: tag, 1: closes, 2: written = '', index } of notes.matchAll(TAG)) {
    const name = written.toLowerCase();
    if (!isMarkup(name)) continue;
    const { holder } = open.at(-1)!;
    const text = notes.slice(end, index);
    // What stands between blocks only sets their source in lines.
    const isGap = text.trim() === '' && (BLOCK.test(name) || TABLE.test(name));
    if (!isGap) holder.appendChild(asText(text));
    end = index + tag.length;
    if (closes) {
      const opening = open.findLastIndex((one) => one.name === name);
      if (opening > 0) open.length = opening;
    } else {
      const inner = { name, holder: begin(name, open) };
      if (!EMPTY.test(name)) open.push(inner);
    }
  }
  open.at(-1)!.holder.appendChild(asText(notes.slice(end)));
  return whole;
}

/** People type words like <open> or <menu>: such a one is HTML's only where it is closed, too. */
function markupIn(notes: string): (name: string) => boolean {
  const closed = new Set(
    Array.from(notes.matchAll(/<\/(\w+)/g), ([, name = '']) => name.toLowerCase()),
  );
  const isKnown = (name: string) => !(document.createElement(name) instanceof HTMLUnknownElement);
  return (name) => KEPT.test(name) || DROPPED.test(name) || (closed.has(name) && isKnown(name));
}

/** Answers what takes what follows. The cells of a row stand beside each other, whatever they hold. */
function begin(name: string, open: readonly Open[]): Node {
  const { holder } = open.at(-1)!;
  const isInRow = name !== 'tr' && open.some((one) => one.name === 'tr');
  if (isInRow && (BLOCK.test(name) || TABLE.test(name))) {
    if (/\S$/.test(holder.textContent ?? '')) holder.appendChild(new Text(' '));
    return holder;
  }
  if (!KEPT.test(name) && !BLOCK.test(name)) return holder;
  return holder.appendChild(document.createElement(KEPT.test(name) ? name : 'div'));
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

const asText = (text: string) => new Text(withSigns(text));

const withSigns = (text: string) =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (sent, decimal, hex, name) => {
    if (!name)
      return signOf(decimal ? Number(decimal) : Number.parseInt(hex as string, 16)) ?? sent;
    const [, letter = '', mark = ''] = /^([a-z])([a-z]+)$/i.exec(name as string) ?? [];
    return SIGNS[name as string] ?? (MARKS[mark] ? (letter + MARKS[mark]).normalize() : sent);
  });

function signOf(code: number): string | undefined {
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : undefined;
}
