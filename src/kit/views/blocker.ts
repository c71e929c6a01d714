/**
 * What keeps a form from being saved, whatever else is filled in, such as a required list without rows. It
 * stands in the place of the field, so that nobody finds out only after the last one.
 */
import { html, type TemplateResult } from 'lit-html';
import { icon } from './icons.ts';

export const sayNone = (owner: string, things: string): string =>
  `This ${owner.toLowerCase()} has no ${things}. Your office can add them.`;

export const blocker = (text: string): TemplateResult =>
  html`<p class="fault" role="status">${icon('warning')}${text}</p>`;
