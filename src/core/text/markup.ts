/**
 * Reads texts with HTML markup, as organizations write them into their templates. Lists, line breaks and
 * emphasis are kept; of all other tags only the text.
 */
import { decodeEntities } from './entities.ts';

export type Piece = string | { readonly tag: Tag; readonly inside: readonly Piece[] };
export type Tag = 'ul' | 'ol' | 'li' | 'strong' | 'em' | 'br';

const KEPT_TAGS: Readonly<Record<string, Tag>> = {
  ul: 'ul',
  ol: 'ol',
  li: 'li',
  b: 'strong',
  strong: 'strong',
  i: 'em',
  em: 'em',
  u: 'em',
};
/** Their end is the end of a line. */
const LINE_TAGS: readonly string[] = ['br', 'p', 'div'];

const TAG = /<(\/?)([a-z][a-z0-9]*)(?:\s[^<>]*)?\/?>/gi;

export function hasMarkup(text: string): boolean {
  return /<\/?[a-z]|&#?\w+;/i.test(text);
}

export function piecesOf(markup: string): readonly Piece[] {
  const top: Piece[] = [];
  const open: { readonly tag: Tag; readonly inside: Piece[] }[] = [];
  const add = (piece: Piece) => (open.at(-1)?.inside ?? top).push(piece);
  const addText = (text: string) => text && add(decodeEntities(text));

  let end = 0;
  for (const { 0: match, 1: slash, 2: name = '', index } of markup.matchAll(TAG)) {
    addText(markup.slice(end, index));
    end = index + match.length;
    const tag = KEPT_TAGS[name.toLowerCase()];
    if (!tag) {
      if (LINE_TAGS.includes(name.toLowerCase()) && (slash || name.toLowerCase() === 'br')) {
        add({ tag: 'br', inside: [] });
      }
    } else if (!slash) {
      const element = { tag, inside: [] };
      add(element);
      open.push(element);
    } else {
      const opening = open.findLastIndex((element) => element.tag === tag);
      if (opening >= 0) open.splice(opening);
    }
  }
  addText(markup.slice(end));
  return top;
}

/** The text without its markup, for places that show plain text. */
export function withoutMarkup(markup: string): string {
  const toText = (piece: Piece): string => {
    if (typeof piece === 'string') return piece;
    if (piece.tag === 'br') return '\n';
    const text = piece.inside.map(toText).join('');
    return piece.tag === 'li' ? `\n - ${text}` : text;
  };
  return hasMarkup(markup) ? piecesOf(markup).map(toText).join('').trimEnd() : markup;
}

/** Whether two texts differ only in blanks, capitals or markup: the server may change these. */
export const readsAlike = (one: string, other: string): boolean => plain(one) === plain(other);

const plain = (text: string) => withoutMarkup(text).replace(/\s+/g, ' ').trim().toLowerCase();
