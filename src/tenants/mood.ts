/** The satisfaction of a tenant as a face. Its color, shape and text say the same. */
import { html, type TemplateResult } from 'lit-html';
import { icon, type IconName } from '../kit/views/icons.ts';
import { satisfactionOf, type Satisfaction, type Tenant } from './tenant.ts';
import './mood.css';

const FACES: Readonly<Record<Satisfaction, readonly [sign: IconName, words: string]>> = {
  high: ['happy', 'High satisfaction'],
  middle: ['neutral', 'Medium satisfaction'],
  low: ['unhappy', 'Low satisfaction'],
  unrated: ['less', 'Not rated'],
};

export function mood(tenant: Pick<Tenant, 'satRating'>): TemplateResult {
  const satisfaction = satisfactionOf(tenant);
  const [sign, words] = FACES[satisfaction];
  return html`<span class="mood ${satisfaction}">${icon(sign, words)}</span>`;
}

export const sayMood = (tenant: Pick<Tenant, 'satRating'>): string =>
  FACES[satisfactionOf(tenant)][1];
