/** What has to be done, how urgent it is, and where exactly: all that is read while walking there. */
import { html, nothing } from 'lit-html';
import { formatDt } from '../../../core/text/dates.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { fact } from '../../../kit/views/facts.ts';
import { badge, WAITING } from '../../../kit/views/rows.ts';
import { photoButton } from '../../../photos/files-section.ts';
import { badgesOf } from '../../badges.ts';
import { PHOTOS } from '../photos.ts';
import type { Editor, Scene } from '../section.ts';

export function summary(editor: Editor) {
  const photos = photoButton(editor, PHOTOS);
  return (scene: Scene) => {
    const { record: order, session, now, isUnsent } = scene;
    // A held work order has no dates to keep until it goes on.
    const targetThresholdArray = order.isHeld ? [] : order.targetThresholdArray;
    const { mustAcknowledge } = session;
    const badges = badgesOf({ ...order, targetThresholdArray }, { mustAcknowledge, now }, formatDt);
    return html`<section id="liMainInfoTop" class="record-top">
      <div class="headline">
        <h2 id="MainInfoTopIssueType">${order.categoryIssue}</h2>
        ${photos(scene)}
      </div>
      <div class="badges">${[...badges, ...(isUnsent ? [WAITING] : [])].map(badge)}</div>
      ${order.details ? html`<p class="lines">${order.details}</p>` : nothing}
      <dl>
        ${fact(session.referToFloorAs, order.floor || '–', 'MainInfoTopFloor')}
        ${fact(STRINGS.SUITE, order.suite || '–', 'MainInfoTopSuite')}
        ${fact(STRINGS.LOCATION, order.location || '–', 'MainInfoTopLocation')}
      </dl>
    </section>`;
  };
}
