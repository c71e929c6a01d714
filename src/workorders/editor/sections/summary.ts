/** The top of a work order: what has to be done, how urgent it is, and whom to call. */
import { html, nothing } from 'lit-html';
import { dialled } from '../../../core/text/phone.ts';
import { icon } from '../../../kit/views/icons.ts';
import { longText } from '../../../kit/views/long-text.ts';
import { badge } from '../../../kit/views/rows.ts';
import { photoButton } from '../../../photos/files-section.ts';
import { portrait } from '../../../photos/gallery/portrait.ts';
import { unsentBadges } from '../../../records/unsent.ts';
import { badgesOf } from '../../badges.ts';
import { isOpen, type WorkOrder } from '../../work-order.ts';
import { PHOTOS } from '../photos.ts';
import type { Editor, Props } from '../section.ts';

export function summary(editor: Editor) {
  const photos = photoButton(editor, PHOTOS);
  return (props: Props) => {
    const { record: order, session, now } = props;
    // On hold, a work order has no deadlines.
    const targetThresholdArray = order.isHeld ? [] : order.targetThresholdArray;
    const { mustAcknowledge } = session;
    const view = { mustAcknowledge, now, isDated: true };
    // Somebody else may close the order while it is on screen.
    const state = isOpen(order)
      ? badgesOf({ ...order, targetThresholdArray }, view)
      : [{ label: order.status }];
    return html`<section id="liMainInfoTop" class="record-top">
      <div class="headline">
        <h2 id="MainInfoTopIssueType">${order.categoryIssue}</h2>
        ${photos(props)}
      </div>
      <div class="badges">${[...state, ...unsentBadges(props)].map(badge)}</div>
      ${order.details ? longText(order.details) : nothing}
      ${order.contact || order.phoneAddress ? contact(order) : nothing}
    </section>`;
  };
}

function contact(order: WorkOrder) {
  const { contact: name, contactOrg, phoneAddress: phone } = order;
  const number = dialled(phone);
  return html`<div id="woContact">
    ${portrait(order, 'woDetailsPhoto')}
    <p class="lines">${[name, contactOrg].filter(Boolean).join('\n')}</p>
    ${number ? html`<a class="button" href="tel:${number}">${icon('phone', 'Call')}${phone}</a>` : phone}
  </div>`;
}
