/** The rows of leases and certificates, with the date on which each expires. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { sayDay } from '../../core/text/dates.ts';
import { tap } from '../../kit/controls/binding.ts';
import { icon } from '../../kit/views/icons.ts';
import { badge, CRITICAL } from '../../kit/views/rows.ts';
import type { Lease } from '../tenant.ts';
import { getExpireDate } from './expiry.ts';
import './papers.css';

export function paperRow(
  { title, alert }: Pick<Lease, 'title' | 'alert'>,
  dateEnd: string,
  now: number,
  open: () => unknown,
): TemplateResult {
  const expiry = getExpireDate(dateEnd, now);
  return html`<li>
    <button class="row ${alert ? 'critical' : ''}" @click=${tap(open)}>
      ${icon('document')}
      <span class="row-what">
        <span class="row-title">${title}</span>
        ${expiry ? html`<span>${expiry.isPast ? 'Expired' : 'Expires'} ${sayDay(dateEnd)}</span>` : nothing}
      </span>
      <span class="row-when ${expiry?.isPast ? 'past' : ''}">${expiry?.label}</span>
      ${alert ? html`<span class="badges">${badge(CRITICAL)}</span>` : nothing}
    </button>
  </li>`;
}
