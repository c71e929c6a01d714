/**
 * Shows notes that may contain HTML from elsewhere. A few simple tags are kept. All others are removed, but
 * their content stays, with a line for each row of a table. Everything else is text.
 */
import { decodeEntities } from '../../core/text/entities.ts';

const TAG = /<(\/?)([a-z][a-z\d]*)\b[^<>]*>/gi;
/** Removed with its content: it comes with copied text, and nobody is meant to read it. */
const INVISIBLE = /<!--.*?-->|<(style|script)\b.*?<\/\1\s*>/gis;

const KEPT = /^(b|strong|i|em|u|br|p|div|ul|ol|li)$/;
/** Always taken for tags, since nobody types these as words. */
const DROPPED = /^(span|font|a|img|h[1-6]|hr|table|thead|tbody|tfoot|col|tr|td|th)$/;
/** Tags whose content begins on a new line. */
const BLOCK =
  /^(p|div|ul|ol|li|h[1-6]|hr|tr|caption|d[ltd]|pre|blockquote|center|address|article|section|header|footer)$/;
const TABLE = /^(table|thead|tbody|tfoot|col|td|th)$/;
const EMPTY = /^(br|hr|img|col)$/;

interface Open {
  readonly name: string;
  /** The node to which its content is added. */
  readonly holder: Node;
}

export function formatted(sent: string): DocumentFragment {
  const notes = sent.replace(INVISIBLE, '');
  const isMarkup = markupIn(notes);
  const whole = document.createDocumentFragment();
  const open: Open[] = [{ name: '', holder: whole }];
  let end = 0;
  for (const { 0: tag, 1: closes, 2: written = '', index } of notes.matchAll(TAG)) {
    const name = written.toLowerCase();
    if (!isMarkup(name)) continue;
    const { holder } = open.at(-1)!;
    const text = notes.slice(end, index);
    // White space between blocks only formats the source.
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

/**
 * Says which names are tags. People type words like <open> or <menu>: these count as tags only if they are
 * closed, too.
 */
function markupIn(notes: string): (name: string) => boolean {
  const closed = new Set(
    Array.from(notes.matchAll(/<\/(\w+)/g), ([, name = '']) => name.toLowerCase()),
  );
  const isKnown = (name: string) => !(document.createElement(name) instanceof HTMLUnknownElement);
  return (name) => KEPT.test(name) || DROPPED.test(name) || (closed.has(name) && isKnown(name));
}

/** Returns the node for the tag's content. The cells of a row stay on one line, whatever they contain. */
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

const asText = (text: string) => new Text(decodeEntities(text));
