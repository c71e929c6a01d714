/** What stands in a form for something new, where the building has no types of it: it would lead nowhere. */
import { html, type TemplateResult } from 'lit-html';
import { getPMO } from '../core/session/session.ts';
import { icon } from '../kit/views/icons.ts';

/** `things` as people call them: "incidents". */
export const sayNoTypes = (things: string): string =>
  `This ${getPMO().referToBuildingAs.toLowerCase()} has no types of ${things}. Your office can add them.`;

export const noTypes = (things: string): TemplateResult =>
  html`<p class="fault" role="status">${icon('warning')}${sayNoTypes(things)}</p>`;
