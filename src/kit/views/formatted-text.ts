/** Draws a text with the lists, line breaks and emphasis that an organization may write into it as HTML. */
import { html } from 'lit-html';
import { hasMarkup, piecesOf, type Piece, type Tag } from '../../core/text/markup.ts';
import './formatted-text.css';

const ELEMENTS: Readonly<Record<Tag, (inside: unknown) => unknown>> = {
  ul: (inside) =>
    html`<ul>
      ${inside}
    </ul>`,
  ol: (inside) =>
    html`<ol>
      ${inside}
    </ol>`,
  li: (inside) => html`<li>${inside}</li>`,
  strong: (inside) => html`<strong>${inside}</strong>`,
  em: (inside) => html`<em>${inside}</em>`,
  br: () => html`<br />`,
};

const draw = (piece: Piece): unknown =>
  typeof piece === 'string' ? piece : ELEMENTS[piece.tag](piece.inside.map(draw));

export function formattedText(text: string): unknown {
  return hasMarkup(text) ? html`<span class="marked">${piecesOf(text).map(draw)}</span>` : text;
}
