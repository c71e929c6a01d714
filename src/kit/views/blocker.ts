/**
 * What keeps a form from being saved, whatever else is filled in, such as a required list without rows. It
 * stands in the place of the field, so that nobody finds out only after the last one.
 */
import { html, type TemplateResult } from 'lit-html';
import { icon } from './icons.ts';

export const sayNone = (owner: string, things: string): string =>
  `This ${owner.toLowerCase()} has no ${things}. Your office can add them.`;

/** The same while the device doesn't know them: there may be some. */
export const sayMissing = (things: string): string =>
  `The ${things} are not on this device yet. They come with the next refresh that reaches the server.`;

export const blocker = (text: string): TemplateResult =>
  html`<p class="fault" role="status">${icon('warning')}${text}</p>`;

/** Where nothing is wrong, but the user may look for what isn't here yet. */
export const awaited = (text: string): TemplateResult =>
  html`<p class="awaited" role="status">${icon('offline')}${text}</p>`;
