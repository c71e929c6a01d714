/** What has to be done, how urgent it is, and where exactly: all that is read while walking there. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../../core/strings/strings.ts';
import { badge, WAITING } from '../../../kit/views/rows.ts';
import { badgesOf } from '../../badges.ts';
import type { Scene } from '../section.ts';

export function summary({ order, session, now, isUnsent }: Scene) {
  const badges = badgesOf(order, { mustAcknowledge: session.mustAcknowledge, now });
  return html`<section id="liMainInfoTop">
    <h2 id="MainInfoTopIssueType">${order.categoryIssue}</h2>
    ${order.details ? html`<p>${order.details}</p>` : nothing}
    <div class="badges">${[...badges, ...(isUnsent ? [WAITING] : [])].map(badge)}</div>
    <dl>
      ${fact('MainInfoTopFloor', session.referToFloorAs, order.floor)}
      ${fact('MainInfoTopSuite', STRINGS.SUITE, order.suite)}
      ${fact('MainInfoTopLocation', STRINGS.LOCATION, order.location)}
    </dl>
  </section>`;
}

function fact(id: string, caption: string, value: string) {
  return html`<div>
    <dt>${caption}</dt>
    <dd id=${id}>${value || '–'}</dd>
  </div>`;
}
