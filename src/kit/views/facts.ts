/** Label and value, one line each: `<dl class="facts">${fact(STRINGS.CONTACT, order.contact)}</dl>`. */
import { html, nothing } from 'lit-html';

/** Draws nothing for an empty value. */
export function fact(caption: unknown, value: unknown, id?: string) {
  if (value === undefined || value === '') return nothing;
  return html`<div>
    <dt>${caption}</dt>
    <dd id=${id ?? nothing}>${value}</dd>
  </div>`;
}
