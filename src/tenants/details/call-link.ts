/** A telephone number that can be called with one tap. */
import { html } from 'lit-html';
import { dialled } from '../../core/text/phone.ts';

/** Plain text if it contains no number. */
export function callLink(phone: string, shown: unknown = phone): unknown {
  const number = dialled(phone);
  return number ? html`<a href="tel:${number}">${shown}</a>` : shown;
}
