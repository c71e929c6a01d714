/**
 * Texts that an organization writes into its templates carry markup. Lists, line breaks and emphasis are
 * meant; of everything else only the text counts.
 */
import { decodeEntities } from './entities.ts';

export type Piece = string | { readonly tag: Tag; readonly inside: readonly Piece[] };
export type Tag = 'ul' | 'ol' | 'li' | 'strong' | 'em' | 'br';

const MEANT: Readonly<Record<string, Tag>> = {
  ul: 'ul',
  ol: 'ol',
  li: 'li',
  b: 'strong',
  strong: 'strong',
  i: 'em',
  em: 'em',
  u: 'em',
};
/** Where one of these ends, a line does. */
const LINES: readonly string[] = ['br', 'p', 'div'];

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
  for (const { 0: all, 1: slash, 2: name = '', index } of markup.matchAll(TAG)) {
    addText(markup.slice(end, index));
    end = index + all.length;
    const tag = MEANT[name.toLowerCase()];
    if (!tag) {
      if (LINES.includes(name.toLowerCase()) && (slash || name.toLowerCase() === 'br')) {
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

/** The same without any markup, for where only text can stand. */
export function withoutMarkup(markup: string): string {
  const say = (piece: Piece): string => {
    if (typeof piece === 'string') return piece;
    if (piece.tag === 'br') return '\n';
    const text = piece.inside.map(say).join('');
    return piece.tag === 'li' ? `\n - ${text}` : text;
  };
  return hasMarkup(markup) ? piecesOf(markup).map(say).join('').trimEnd() : markup;
}

/** Whether people read the same in both: a server gives texts back with other blanks, capitals or markup. */
export const readsAlike = (one: string, other: string): boolean => plain(one) === plain(other);

const plain = (text: string) => withoutMarkup(text).replace(/\s+/g, ' ').trim().toLowerCase();
