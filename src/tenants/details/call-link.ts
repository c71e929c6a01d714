/** A written telephone number, to be called with one tap. */
import { html } from 'lit-html';
import { dialled } from '../../core/text/phone.ts';

/** Only shown where there is no number in it. */
export function callLink(phone: string, shown: unknown = phone): unknown {
  const number = dialled(phone);
  return number ? html`<a href="tel:${number}">${shown}</a>` : shown;
}
