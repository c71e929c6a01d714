/** What has to be done, how urgent it is, and where exactly: all that is read while walking there. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../../core/strings/strings.ts';
import { badge, waiting } from '../../../kit/views/rows.ts';
import { badgesOf } from '../../badges.ts';
import type { Scene } from '../section.ts';

export function summary({ order, session, now, isUnsent }: Scene) {
  const badges = badgesOf(order, { mustAcknowledge: session.mustAcknowledge, now });
  const fact = (id: string, caption: string, value: string) =>
    html`<div>
      <dt>${caption}</dt>
      <dd id=${id}>${value || '–'}</dd>
    </div>`;
  return html`<section id="liMainInfoTop" class=${order.alert ? 'critical' : ''}>
    <h2 id="MainInfoTopIssueType">${order.categoryIssue}</h2>
    ${order.details ? html`<p>${order.details}</p>` : nothing}
    <div class="badges">${badges.map(badge)}${isUnsent ? waiting() : nothing}</div>
    <dl>
      ${fact('MainInfoTopFloor', session.referToFloorAs.toUpperCase(), order.floor)}
      ${fact('MainInfoTopSuite', STRINGS.SUITE, order.suite)}
      ${fact('MainInfoTopLocation', STRINGS.LOCATION, order.location)}
    </dl>
  </section>`;
}
