/**
 * Says in place of a field why the form can't be saved, such as because a required list has no rows. So
 * nobody finds that out only after filling in the rest.
 */
import { html, type TemplateResult } from 'lit-html';
import { icon } from './icons.ts';

export const sayNone = (owner: string, things: string): string =>
  `This ${owner.toLowerCase()} has no ${things}. Your office can add them.`;

/** The same for a list that isn't on the device yet, and may have rows. */
export const sayMissing = (things: string): string =>
  `The ${things} are not on this device yet. They come with the next refresh that reaches the server.`;

export const blocker = (text: string): TemplateResult =>
  html`<p class="fault" role="status">${icon('warning')}${text}</p>`;

/** A note about data that isn't on the device yet, where the form can be saved without it. */
export const awaited = (text: string): TemplateResult =>
  html`<p class="awaited" role="status">${icon('offline')}${text}</p>`;
